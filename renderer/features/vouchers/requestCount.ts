/** Counts the requests of one kind. The returned function tells whether its request is still the latest. */
export function createRequestCount(): () => () => boolean {
  let latest = 0
  return () => {
    const request = ++latest
    return () => request === latest
  }
}
