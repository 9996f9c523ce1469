export { amountText } from '../../shared/money.ts'
export { Badge, type BadgeTone } from './Badge.tsx'
export { Button, type ButtonKind, IconButton } from './Button.tsx'
export { CELL_FIELD_CLASSES, classes } from './classes.ts'
export { keepCompositionKeys } from './composition.ts'
export { Desk } from './Desk.tsx'
export { DialogPanel } from './dialogs/DialogPanel.tsx'
export { askQuestion, MessageBoxes, showMessage } from './dialogs/messageBoxes.tsx'
export { Root } from './dialogs/Root.tsx'
export { Shade } from './dialogs/Shade.tsx'
export { CellField } from './fields/CellField.tsx'
export { Checkbox } from './fields/Checkbox.tsx'
export { DateField, MonthField } from './fields/calendarFields.tsx'
export { localDate, parseDate } from './fields/calendarText.ts'
export { Select } from './fields/Select.tsx'
export type { SelectOption } from './fields/selectProps.ts'
export { Field, PasswordInput, TextArea, TextInput } from './fields/textFields.tsx'
export { formatTime } from './localTime.ts'
export { ContextMenuArea, MenuButton, type MenuItem } from './Menu.tsx'
export {
  type ActionTexts,
  bad,
  failureMessage,
  good,
  type Tell,
  tellOutcome,
} from './outcomes/tellOutcome.ts'
export { useLedgerMessage } from './outcomes/useLedgerMessage.ts'
export {
  isStillAt,
  tellLateFailure,
  useIsPageThere,
  useOutcome,
  type WorkingPlace,
} from './outcomes/useOutcome.ts'
export {
  askToChangePeriod,
  askToDiscard,
  askToRestartLedgerPages,
  listEditsOfLedgerPages,
} from './page/askToDiscard.ts'
export { type Message, MessageLine, Notice } from './page/messages.tsx'
export { Page, PageHead, Panel, Toolbar } from './page/Page.tsx'
export { BusyState, EmptyState } from './page/states.tsx'
export { switchLedger } from './page/switchLedger.ts'
export { TabStrip } from './page/TabStrip.tsx'
export { rescueFocus, useFocusReturn } from './page/useFocusReturn.ts'
export { useOpeningFocus } from './page/useOpeningFocus.ts'
export { usePageCommands } from './page/usePageCommands.ts'
export { useTabPanel } from './page/useTabPanel.ts'
export { useToday } from './page/useToday.ts'
export { prepareAndOpenPrintPreview } from './printPreview.ts'
export { dropSecondClick } from './secondClick.ts'
export { Amount } from './tables/Amount.tsx'
export { amountColumn, type Column, DataTable, nextIndex } from './tables/DataTable.tsx'
export { listDrawn } from './tables/listDrawn.ts'
export { RecordTable } from './tables/RecordTable.tsx'
export { Cell, HeadCell, Row, Table } from './tables/Table.tsx'
export { useLate } from './useLate.ts'
