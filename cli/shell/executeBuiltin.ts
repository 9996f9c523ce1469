/*
 * Carries out the commands that the shell answers itself, such as switching the mode or choosing a
 * ledger. executeShellBuiltin does not change the state it is given; it returns the next one,
 * together with a sentence for pretty mode and a result for json mode. renderShellExecution then
 * turns this into the text to print and needs the state from before the line as well as the new
 * one.
 */
import { createErrorResult, createSuccessResult } from '../../main/commands/framework/result.ts'
import type { CommandResult } from '../../main/commands/framework/types.ts'
import { invalid } from '../../main/runtime/commandError.ts'
import type { RuntimeContext } from '../../main/runtime/runtimeContext.ts'
import { isPositiveInteger } from '../../shared/isPositiveInteger.ts'
import { isPeriod } from '../../shared/periods.ts'
import { renderCommandOutput } from '../output.ts'
import type { BuiltinCall } from './shellBuiltins.ts'
import { answerShellHelp } from './shellHelp.ts'
import { formatStateSummary, type InteractiveShellState } from './shellState.ts'

export interface ShellExecution {
  nextState: InteractiveShellState
  /** Shown in pretty mode. */
  text?: string
  /** Shown in json mode. */
  result?: CommandResult
  shouldExit?: true
  clearScreen?: true
}

const RESET_TERMINAL = '\u001bc'

export async function executeShellBuiltin(
  runtime: RuntimeContext,
  { name, args }: BuiltinCall,
  state: InteractiveShellState,
): Promise<ShellExecution> {
  const { outputMode, accountName } = state
  const [value] = args
  switch (name) {
    case 'help':
      return { nextState: state, ...(await answerShellHelp(runtime, args)) }
    case 'exit':
      return { nextState: state, shouldExit: true }
    case 'clear':
      return { nextState: state, clearScreen: true }
    case 'mode': {
      if (value !== 'pretty' && value !== 'json') return showUsage(state, 'mode pretty|json')
      const result = createSuccessResult({ outputMode: value })
      // Going from pretty to json still prints the sentence, as the line was typed in pretty mode.
      // Going from json to pretty prints the result, already in pretty form.
      return { nextState: { ...state, outputMode: value }, text: `输出模式已切换为 ${value}`, result }
    }
    case 'context':
      return showState(state, `当前上下文：${formatStateSummary(state)}`)
    case 'context clear':
      // Building the state from these two members alone drops the ledger, its name and the period
      // together.
      return showState({ outputMode, accountName }, '已清空当前账套和期间上下文')
    case 'use ledger': {
      // A missing argument becomes NaN and an empty one 0; neither is a positive integer, so both
      // end in the usage text.
      const ledgerId = Number(value)
      if (!isPositiveInteger(ledgerId)) return showUsage(state, 'use ledger <ledgerId>')
      // The period and the name belonged to the ledger chosen before, so neither is carried over.
      // The name is therefore null in the result.
      return showState({ outputMode, accountName, ledgerId }, `已选择当前账套：${ledgerId}`)
    }
    case 'use period':
      if (!isPeriod(value)) return showUsage(state, 'use period <YYYY-MM>')
      return showState({ ...state, period: value }, `已选择当前期间：${value}`)
    case 'unset ledger':
      return showState({ outputMode, accountName }, '已清除当前账套与期间上下文')
    case 'unset period':
      return showState({ ...state, period: undefined }, '已清除当前期间上下文')
  }
}

/** The mode before the line decides between sentence and result; a result is shown in the mode after it. */
export function renderShellExecution(before: InteractiveShellState, execution: ShellExecution): string {
  const { text, result, nextState, clearScreen } = execution
  // Comes first because a cleared screen has neither text nor result and would otherwise render as
  // nothing.
  if (clearScreen) return RESET_TERMINAL
  if (text !== undefined && before.outputMode === 'pretty') return `${text}\n`
  return result ? `${renderCommandOutput(result, nextState.outputMode)}\n` : ''
}

function showState(nextState: InteractiveShellState, text: string): ShellExecution {
  // Missing members are reported as null, since JSON would leave out undefined ones and the shape
  // of the result would vary.
  const { outputMode, accountName = null, ledgerId = null, ledgerName = null, period = null } = nextState
  return {
    nextState,
    text,
    result: createSuccessResult({ outputMode, accountName, ledgerId, ledgerName, period }),
  }
}

/**
 * Callers pass the unchanged state, so a mistyped argument loses nothing that was chosen before.
 */
function showUsage(nextState: InteractiveShellState, usage: string): ShellExecution {
  const text = `用法：${usage}`
  return { nextState, text, result: createErrorResult(invalid(text)) }
}
