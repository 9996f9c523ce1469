import type { PageRequest } from '../engine.ts'
import type { Session } from './browserPipe.ts'

interface Place {
  left: number
  top: number
  width: number
  height: number
}

/**
 * On Linux the window manager draws its title bar and border around the size that it is given, and nobody tells
 * beforehand how much that is. This is room for the usual ones; elsewhere the size includes them.
 */
const OUTER_FRAME = { top: 38, side: 6 }

export function listWindowFlags({ url, width, height, left, top }: PageRequest): string[] {
  return [
    `--app=${url}`,
    buildSizeFlag({ width, height }),
    ...(left === undefined || top === undefined ? [] : [`--window-position=${left},${top}`]),
  ]
}

export function buildSizeFlag({ width, height }: Pick<PageRequest, 'width' | 'height'>): string {
  return `--window-size=${width},${height}`
}

/** The browser puts its windows into a corner, and gives a further one the size of the last. */
export async function placeWindow(
  root: Session,
  { targetId, request }: { targetId: string; request: PageRequest },
) {
  const { windowId } = await root.send('Browser.getWindowForTarget', { targetId })
  const room = await findRoom(root)
  const { width, height, left, top } = request
  const bounds = room ? planPlace(request, room) : { width, height, left, top }
  await root.send('Browser.setWindowBounds', { windowId, bounds })
}

/** What the main screen leaves to windows. Older browsers don't tell. */
async function findRoom(root: Session): Promise<Place | undefined> {
  const { screenInfos } = await root.send('Emulation.getScreenInfos').catch(() => ({ screenInfos: [] }))
  const screen = screenInfos.find((info) => info.isPrimary) ?? screenInfos[0]
  if (!screen) return undefined
  const { top, side } = process.platform === 'linux' ? OUTER_FRAME : { top: 0, side: 0 }
  return {
    left: screen.availLeft + side,
    top: screen.availTop + top,
    width: screen.availWidth - 2 * side,
    height: screen.availHeight - top - side,
  }
}

/** In the middle of the screen unless it is told otherwise, and never larger than the screen. */
function planPlace(request: Omit<PageRequest, 'url'>, room: Place): Place {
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
