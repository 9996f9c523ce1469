import type { BridgePort } from '../shared/contracts/bridgePort.ts'

/** Runs in the page: one function for each request, by group and operation. Arguments and replies pass unchanged. */
export function buildApi(port: BridgePort, requests: Record<string, readonly string[]>): unknown {
  const buildGroup = (group: string, operations: readonly string[]) =>
    Object.fromEntries(
      operations.map((operation) => [
        operation,
        (...args: unknown[]) => port.request(`${group}:${operation}`, args),
      ]),
    )
  return Object.fromEntries(
    Object.entries(requests).map(([group, operations]) => [group, buildGroup(group, operations)]),
  )
}
