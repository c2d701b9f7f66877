import type { ServerResponse } from 'node:http'

const BOUNDARY = 'picture'
/** Browsers show a picture once the next one's head has arrived: so it is sent right behind each. */
const PICTURE_HEAD = `--${BOUNDARY}\r\ncontent-type: image/jpeg\r\n\r\n`

export function beginPictures(viewer: ServerResponse): void {
  viewer.writeHead(200, {
    'content-type': `multipart/x-mixed-replace; boundary=${BOUNDARY}`,
    'cache-control': 'no-store',
  })
  viewer.write(PICTURE_HEAD)
}

/** Resolves when the viewer can take another one. */
export async function sendPicture(viewer: ServerResponse, picture: Buffer): Promise<void> {
  viewer.write(picture)
  if (viewer.write(`\r\n${PICTURE_HEAD}`) || viewer.destroyed) return
  await new Promise<void>((resolve) => {
    const finish = () => {
      viewer.off('drain', finish).off('close', finish)
      resolve()
    }
    viewer.on('drain', finish).on('close', finish)
  })
}
