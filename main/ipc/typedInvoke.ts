import type { RequestEvent } from '../../platform/messages.ts'
import type { Api } from '../../shared/contracts/api.ts'
import type { RequestGroup, RequestName } from '../../shared/contracts/ipc.ts'
import { fieldsOf } from '../../shared/isRecord.ts'
import type { CommandContext, CommandResult } from '../commands/framework/types.ts'
import { explainError } from '../runtime/explainError.ts'
import { withIpcTelemetry } from '../services/logs/runtimeLogger.ts'
import type { IpcServices } from './ipcServices.ts'
import { dataOrThrow, toLegacySuccess } from './replies.ts'
import { createCommandContextFromEvent } from './windowSessions.ts'

/** What the page is promised as the reply to each request. */
type Replies = {
  [Name in RequestName]: Name extends `${infer Group extends RequestGroup}:${infer Operation}`
    ? Api[Group] extends Record<Operation, (...args: never[]) => Promise<infer Reply>>
      ? Reply
      : never
    : never
}

export type ReplyTo<Name extends RequestName> = Replies[Name]

/** The fields that the reply to a writing request carries beside `success`. */
export type PromisedFields<Name extends RequestName> =
  unknown extends ReplyTo<Name> ? object : Omit<Extract<ReplyTo<Name>, { success: true }>, 'success'>

/**
 * A line in the runtime log for each request: with no facts, with these fields of the request's record, or
 * with what the function picks from the arguments. Never the whole payload.
 */
export type Telemetry = true | readonly string[] | ((...args: unknown[]) => Record<string, unknown>)

export type RunCommand<Data> = (context: CommandContext, ...args: unknown[]) => Promise<CommandResult<Data>>

/** A request that reads: answers the command's data, or fails with its message. */
export function handleRead<Name extends RequestName>(
  services: IpcServices,
  name: Name,
  command: RunCommand<ReplyTo<Name>>,
  { fallback, telemetry }: { fallback: string; telemetry?: Telemetry },
): void {
  handleInvoke(
    services,
    name,
    async (event, ...args) => {
      const context = createCommandContextFromEvent(services, event)
      return dataOrThrow(await command(context, ...args), fallback)
    },
    telemetry,
  )
}

/** A request that writes: answers `success` with the promised fields, or what went wrong. */
export function handleWrite<Name extends RequestName, Data>(
  services: IpcServices,
  name: Name,
  command: RunCommand<Data>,
  { reply, telemetry }: { reply: (data: NonNullable<Data>) => PromisedFields<Name>; telemetry?: Telemetry },
): void {
  handleInvoke(
    services,
    name,
    async (event, ...args) => {
      const context = createCommandContextFromEvent(services, event)
      return toLegacySuccess(await command(context, ...args), reply) as ReplyTo<Name>
    },
    telemetry,
  )
}

/** Any other request. What the handler throws fails the page's call, in the user's words. */
export function handleInvoke<Name extends RequestName>(
  { messages, runtime }: Pick<IpcServices, 'messages' | 'runtime'>,
  name: Name,
  handler: (event: RequestEvent, ...args: unknown[]) => Promise<ReplyTo<Name>>,
  telemetry?: Telemetry,
): void {
  async function answer(event: RequestEvent, args: unknown[]) {
    if (!telemetry) return handler(event, ...args)
    const options = { channel: name, baseDir: runtime.userDataPath, context: pickFacts(telemetry, args) }
    return withIpcTelemetry(options, () => handler(event, ...args))
  }
  messages.handle(name, (event, ...args) =>
    answer(event, args).catch((thrown) => {
      throw thrown instanceof Error ? new Error(explainError(thrown), { cause: thrown }) : thrown
    }),
  )
}

/** The runtime log is told how long a list is, never what it holds. */
export function lengthOf(list: unknown): number {
  return Array.isArray(list) ? list.length : 0
}

function pickFacts(telemetry: Telemetry, args: unknown[]): Record<string, unknown> | undefined {
  if (telemetry === true) return undefined
  if (typeof telemetry === 'function') return telemetry(...args)
  const fields = fieldsOf(args[0])
  return Object.fromEntries(telemetry.map((name) => [name, fields[name]]))
}
