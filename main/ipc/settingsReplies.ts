import type { RequestName } from '../../shared/contracts/ipc.ts'
import type { LegacyIpcResult } from '../../shared/contracts/reply.ts'
import type { CommandResult } from '../commands/framework/types.ts'
import type { IpcServices } from './ipcServices.ts'
import { isCommandSuccess, replyWithFailure, toErrorReply } from './replies.ts'
import { handleInvoke, type PromisedFields, type ReplyTo, type RunCommand } from './typedInvoke.ts'
import { createCommandContextFromEvent } from './windowSessions.ts'

/** A request that reads settings: answers the command's data, null too, or fails with its message. */
export function handleSettingsRead<Name extends RequestName>(
  services: IpcServices,
  name: Name,
  command: RunCommand<ReplyTo<Name>>,
): void {
  handleInvoke(services, name, async (event, ...args) =>
    unwrapSettingsResult(await command(createCommandContextFromEvent(services, event), ...args)),
  )
}

/** A request that writes settings: answers `success` with the promised fields, or a message alone. */
export function handleSettingsWrite<Name extends RequestName, Data>(
  services: IpcServices,
  name: Name,
  command: RunCommand<Data>,
  { reply, fallback }: { reply: (data: NonNullable<Data>) => PromisedFields<Name>; fallback: string },
): void {
  handleInvoke(services, name, async (event, ...args) => {
    const operation = async () => command(createCommandContextFromEvent(services, event), ...args)
    return (await legacySettingsCommand(operation, reply, fallback)) as ReplyTo<Name>
  })
}

/** For the reading requests of the settings: the data, which may be null, or a failed call. */
export function unwrapSettingsResult<Data>(result: CommandResult<Data>): Data {
  if (result.status === 'success') return result.data
  throw new Error(result.error.message || '设置操作失败')
}

/** For their writing requests: `success` beside the promised part of the data, or a message alone. */
export function legacySettingsResult<Data, Promised>(
  result: CommandResult<Data>,
  mapData: (data: NonNullable<Data>) => Promised,
  fallback: string,
): LegacyIpcResult<Promised> {
  if (isCommandSuccess(result)) return { success: true, ...mapData(result.data) }
  const { error } = toErrorReply(result, fallback)
  return { success: false, error: error === '未知错误' ? fallback : error }
}

export function legacySettingsCommand<Data, Promised>(
  operation: () => Promise<CommandResult<Data>>,
  mapData: (data: NonNullable<Data>) => Promised,
  fallback: string,
): Promise<LegacyIpcResult<Promised>> {
  return replyWithFailure(fallback, async () => legacySettingsResult(await operation(), mapData, fallback))
}
