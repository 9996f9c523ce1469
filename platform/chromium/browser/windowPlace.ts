import type { PageRequest } from '../internal.ts'
import type { Session } from './browserPipe.ts'

interface Place {
  left: number
  top: number
  width: number
  height: number
}

export function listWindowFlags({ url, width, height, left, top }: PageRequest): string[] {
  return [
    `--app=${url}`,
    `--window-size=${width},${height}`,
    ...(left === undefined || top === undefined ? [] : [`--window-position=${left},${top}`]),
  ]
}

/** The browser puts its windows into a corner, and gives a further one the size of the last. */
export async function placeWindow(
  root: Session,
  { targetId, request }: { targetId: string; request: PageRequest },
) {
  const { screenInfos } = await root.send('Emulation.getScreenInfos')
  const screen = screenInfos.find((info) => info.isPrimary) ?? screenInfos[0]!
  const room = {
    left: screen.availLeft,
    top: screen.availTop,
    width: screen.availWidth,
    height: screen.availHeight,
  }
  const { windowId } = await root.send('Browser.getWindowForTarget', { targetId })
  await root.send('Browser.setWindowBounds', { windowId, bounds: planPlace(request, room) })
}

/** In the middle of the screen unless it is told otherwise, and never larger than the screen. */
export function planPlace(request: Omit<PageRequest, 'url'>, room: Place): Place {
  const width = Math.min(request.width, room.width)
  const height = Math.min(request.height, room.height)
  const middle = {
    left: room.left + Math.round((room.width - width) / 2),
    top: room.top + Math.round((room.height - height) / 2),
  }
  return { left: request.left ?? middle.left, top: request.top ?? middle.top, width, height }
}

/** Without a screen the browser still takes some of the height for a frame that nobody sees. */
export async function setPageSize(session: Session, { width, height }: PageRequest): Promise<void> {
  const metrics = { width, height, deviceScaleFactor: 0, mobile: false }
  await session.send('Emulation.setDeviceMetricsOverride', metrics)
}
