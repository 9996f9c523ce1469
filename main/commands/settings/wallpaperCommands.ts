/*
 * Answers the wallpaper of the acting user and of the sign-in screen, analyses a picture, and
 * applies or restores a user's wallpaper. Applying takes either finished bytes or a source with a
 * crop; both ways end in the same four values, which are then stored and logged. That work is
 * asynchronous, so the actor is refreshed and required again before the write. Apart from the
 * public sign-in state, the commands require an actor.
 */
import type { AppliedWallpaper } from '../../../shared/contracts/requests/settings.ts'
import type { WallpaperState } from '../../../shared/settings/wallpaper.ts'
import type { WallpaperSourceAnalysis } from '../../../shared/settings/wallpaperCrop.ts'
import { analyzeWallpaperSource, renderWallpaperCrop } from '../../services/settings/wallpaperCropService.ts'
import {
  getLoginWallpaperState,
  getUserWallpaperState,
  replaceUserWallpaperFromBuffer,
  restoreDefaultWallpaper,
} from '../../services/settings/wallpaperPreference.ts'
import { refreshActor, requireCommandActor } from '../framework/authz.ts'
import { withCommandResult } from '../framework/result.ts'
import type { Command } from '../framework/types.ts'
import { logPreferenceChange } from './preferenceLog.ts'
import { readSourcePath, readWallpaperInput, type WallpaperBytesInput } from './wallpaperPayloads.ts'

export const getWallpaperStateCommand: Command<WallpaperState> = (context) =>
  withCommandResult(context, () =>
    getUserWallpaperState(context.db, context.runtime.userDataPath, requireCommandActor(context.actor).id),
  )

export const getLoginWallpaperStateCommand: Command<WallpaperState> = (context) =>
  withCommandResult(context, () => {
    // The state belongs to no single user, so the actor is only required and its id isn't used.
    requireCommandActor(context.actor)
    return getLoginWallpaperState(context.db, context.runtime.userDataPath)
  })

/** The sign-in screen asks for its wallpaper before anybody has signed in. */
export const getPublicLoginWallpaperStateCommand: Command<WallpaperState> = (context) =>
  withCommandResult({ ...context, actor: null }, () =>
    getLoginWallpaperState(context.db, context.runtime.userDataPath),
  )

export const analyzeWallpaperCommand: Command<WallpaperSourceAnalysis> = (context, payload) =>
  withCommandResult(context, () => {
    requireCommandActor(context.actor)
    return analyzeWallpaperSource(readSourcePath(payload))
  })

export const applyWallpaperCommand: Command<AppliedWallpaper> = (context, payload) =>
  withCommandResult(context, async () => {
    // Refuses before the payload is read and a picture is worked on.
    requireCommandActor(context.actor)
    const input = readWallpaperInput(payload)
    // The field `bytes` tells the two input types apart, as only `WallpaperBytesInput` has it.
    const { bytes, analysis, viewport, appliedExtension } =
      'bytes' in input ? await takeBytes(input) : await renderWallpaperCrop(input)

    // The session may have ended while the picture was worked on.
    refreshActor(context)
    // The id is taken from the refreshed actor. Nothing is awaited from here to the log row, so no
    // other request can run between this check and the write.
    const { id } = requireCommandActor(context.actor)
    const { db, runtime } = context
    const state = replaceUserWallpaperFromBuffer(db, runtime.userDataPath, id, bytes, appliedExtension)
    logPreferenceChange(context, 'set_wallpaper', {
      sourcePath: input.sourcePath,
      wallpaperPath: state.wallpaperPath,
      appliedExtension,
      viewport,
    })
    return { state, analysis, viewport, appliedExtension }
  })

export const restoreWallpaperCommand: Command<{ state: WallpaperState }> = (context) =>
  withCommandResult(context, () => {
    const { id } = requireCommandActor(context.actor)
    const state = restoreDefaultWallpaper(context.db, context.runtime.userDataPath, id)
    // The row is written whether or not the user had a wallpaper of their own.
    logPreferenceChange(context, 'restore_default_wallpaper')
    return { state }
  })

/**
 * Gives finished bytes the shape that `renderWallpaperCrop` answers. The analysis describes the
 * source file rather than the bytes and is null without a path; nothing is cropped here, hence the
 * null viewport.
 */
async function takeBytes({ bytes, extension, sourcePath }: WallpaperBytesInput) {
  const analysis = sourcePath ? await analyzeWallpaperSource(sourcePath) : null
  return { bytes, analysis, viewport: null, appliedExtension: extension }
}
