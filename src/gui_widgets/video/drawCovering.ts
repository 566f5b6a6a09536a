/** Draws a picture so that it fills a box: what reaches beyond is cut off on both sides alike. */
export function drawCovering(
  canvas: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D,
  image: ImageBitmap,
  [left, top, width, height]: readonly [left: number, top: number, width: number, height: number],
): void {
  const scale = Math.max(width / image.width, height / image.height)
  const [across, down] = [width / scale, height / scale]
  canvas.drawImage(image, (image.width - across) / 2, (image.height - down) / 2, across, down, left, top, width, height)
}
