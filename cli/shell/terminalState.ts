export interface InteractiveTerminalState {
  stdinIsTTY: boolean
  stdoutIsTTY: boolean
  forceInteractive: boolean
}

export function detectInteractiveTerminalState(): InteractiveTerminalState {
  return {
    stdinIsTTY: process.stdin.isTTY === true,
    stdoutIsTTY: process.stdout.isTTY === true,
    forceInteractive: process.env.ZELKACC_CLI_FORCE_INTERACTIVE === '1',
  }
}

/** A single word, whatever it is, makes it a command line of its own. */
export function shouldEnterInteractiveShell(
  argv: readonly string[],
  { stdinIsTTY, stdoutIsTTY, forceInteractive }: InteractiveTerminalState,
): boolean {
  return argv.length === 0 && (forceInteractive || (stdinIsTTY && stdoutIsTTY))
}
