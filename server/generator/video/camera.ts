/** Where a camera stands at a moment: shifts in shares of the picture, and how much it has come nearer. */
export interface CameraPlace {
  x: number
  y: number
  zoom: number
}

/** The movements a photo can be filmed with, by their names in requests; `share` runs from 0 to 1. */
export const cameraMoves: Record<string, (share: number) => CameraPlace> = {
  up_down: (share) => ({ x: 0, y: sweep(share), zoom: 0.35 }),
  down_up: (share) => ({ x: 0, y: -sweep(share), zoom: 0.35 }),
  left_to_right: (share) => ({ x: sweep(share), y: 0, zoom: 0.35 }),
  right_to_left: (share) => ({ x: -sweep(share), y: 0, zoom: 0.35 }),
  zoom_in: (share) => ({ x: 0, y: 0, zoom: eased(share) * 1.5 }),
  zoom_out: (share) => ({ x: 0, y: 0, zoom: (1 - eased(share)) * 1.5 }),
  shake_side: (share) => ({ x: Math.sin(share * Math.PI * 4) * 0.8, y: 0, zoom: 0.35 }),
  shake_up: (share) => ({ x: 0, y: Math.sin(share * Math.PI * 4) * 0.8, zoom: 0.35 }),
  /** Hardly moves, and comes back. */
  drift: (share) => ({
    x: Math.sin(share * Math.PI * 2) * 0.5,
    y: 0,
    zoom: 0.5 - Math.cos(share * Math.PI * 2) * 0.25,
  }),
  circle: (share) => ({ x: Math.cos(share * Math.PI * 2) * 0.75, y: Math.sin(share * Math.PI * 2) * 0.75, zoom: 0.35 }),
  circle_in: (share) => ({
    x: Math.cos(share * Math.PI * 2) * 0.7,
    y: Math.sin(share * Math.PI * 2) * 0.7,
    zoom: 0.3 + eased(share) * 1.2,
  }),
  circle_out: (share) => ({
    x: Math.cos(share * Math.PI * 2) * 0.7,
    y: Math.sin(share * Math.PI * 2) * 0.7,
    zoom: 1.5 - eased(share) * 1.2,
  }),
}

const eased = (share: number): number => share * share * (3 - 2 * share)
const sweep = (share: number): number => 1 - 2 * eased(share)
