import type { Box } from '@/gui_editor/canvas/guides'
import type { Painter } from '@/gui_widgets/animated/Painting'
import { clamp } from '@/platform/numbers'

interface Size {
  width: number
  height: number
}

/** The largest box of the picture's shape in the middle of the room. */
export function containedBox(picture: Size, room: Size): Box {
  const scale = Math.min(room.width / picture.width, room.height / picture.height)
  const [width, height] = [picture.width * scale, picture.height * scale]
  return { x: (room.width - width) / 2, y: (room.height - height) / 2, width, height }
}

/** A whole picture, as large as it fits. */
export const containedImage =
  (image: ImageBitmap): Painter =>
  (canvas, width, height) => {
    const box = containedBox(image, { width, height })
    canvas.imageSmoothingQuality = 'high'
    canvas.drawImage(image, box.x, box.y, box.width, box.height)
  }

export interface FaceMark {
  id: number
  /** In pixels of the picture. */
  box: Box
  label: string
}

const arcSweep = 1.8849555921538759
/** Where the arcs beside a face begin: the right one, then the left one. */
const arcStarts = [-0.9424777960769379, -4.084070449666731]

/** Two arcs around every found face: green for the chosen ones. */
export const faceMarkers =
  (faces: readonly FaceMark[], chosen: ReadonlySet<number>, picture: Size): Painter =>
  (canvas, width, height) => {
    const room = containedBox(picture, { width, height })
    const scale = room.width / picture.width
    Object.assign(canvas, { lineWidth: 3, lineCap: 'round', textAlign: 'center', font: '600 13px Lexend, sans-serif' })
    for (const { id, box, label } of faces) {
      const [across, down] = [(box.width * scale) / 2, (box.height * scale) / 2]
      const [x, y] = [room.x + box.x * scale + across, room.y + box.y * scale + down]
      canvas.strokeStyle = canvas.fillStyle = chosen.has(id) ? '#4caf50' : '#ffffff'
      for (const start of arcStarts) {
        canvas.beginPath()
        canvas.ellipse(x, y, across, down, 0, start, start + arcSweep)
        canvas.stroke()
      }
      canvas.fillText(label, x, y + down + 16)
    }
  }

/** Time that runs out, clockwise from the top. */
export const countdownRing =
  (progress: number): Painter =>
  (canvas, width, height) => {
    Object.assign(canvas, { strokeStyle: '#e8443a', lineWidth: 2.5, lineCap: 'round' })
    canvas.beginPath()
    canvas.arc(width / 2, height / 2, 38, -Math.PI / 2, -Math.PI / 2 + 2 * Math.PI * clamp(progress))
    canvas.stroke()
  }

/** Squares of two colours, behind what is see-through. */
export const checkerboard =
  (even: string, odd: string, size = 6): Painter =>
  (canvas, width, height) => {
    for (let row = 0; row * size < height; row++)
      for (let column = 0; column * size < width; column++) {
        canvas.fillStyle = (row + column) % 2 === 0 ? even : odd
        canvas.fillRect(column * size, row * size, size, size)
      }
  }
