/*
 * Builds the page of a file dialog and turns presses and typing into questions for the main
 * process. Moves, choices and new folders are sent through request, which shows the reply: a new
 * listing, a note, or a question about replacing. The page keeps the last listing, the text that
 * the user typed and the list's active row; an active row takes precedence over the text. A chosen
 * path brings no reply, since the dialog is closed from the other side.
 */
import type { FileJob, FileQuestion, FileReply, FolderListing, Target } from '../fileQuestions.ts'
import type { FileList, FileListEvents, FileRow } from './fileList.ts'
import type { PageKit } from './pageKit.ts'

type CreateFileList = (kit: PageKit, events: FileListEvents) => FileList

/**
 * Chooses a file or a folder. The focus lives in the name field: the arrows walk through the list from there, typed
 * letters find a row, and Enter acts on the picked row or else on the typed text. Runs in the page.
 */
export function showFilePage(kit: PageKit, job: FileJob, createFileList: CreateFileList): void {
  const { mode } = job
  const fieldLabel = mode === 'folder' ? '文件夹' : '文件名'
  const confirmLabel = { open: '打开', folder: '选择', save: '保存' }[mode]
  let listing: FolderListing = { path: job.folder, folders: [], files: [], isMissing: false }
  /** What the user wrote, while the field shows a row's name instead. */
  let typed = job.fileName
  let latestRequest = 0

  const pathText = kit.build('output', { class: 'path selectable' })
  const field = kit.build('input', {
    id: 'name',
    type: 'text',
    autocomplete: 'off',
    spellcheck: 'false',
    role: 'combobox',
    'aria-expanded': 'true',
    'aria-controls': 'list',
    placeholder: mode === 'save' ? '文件名' : '输入名称查找，或输入路径后按回车',
  })
  const filter = kit.build('select', { 'aria-label': '文件类型' })
  filter.append(...job.filterLabels.map((label) => new Option(label)))
  const note = kit.build('p', { class: 'note bad', role: 'alert' })
  const list = createFileList(kit, {
    picked: showPicked,
    opened: (row) => act(row),
    // Asked directly, not through request, so that a look-up of details doesn't outdate a folder
    // or choice still under way.
    loadDetails: async (folder, names) => {
      const reply = (await kit.ask({ kind: 'details', folder, names })) as FileReply
      return reply.kind === 'details' ? reply.details : []
    },
  })
  const up = kit.button('', 'plain', () => go({ text: '..' }))
  up.append(kit.icon('up'), '上级')
  const newFolder = kit.button('新建文件夹', 'plain', askFolderName)
  const confirm = kit.button(confirmLabel, 'primary', () => press())

  /** A late answer changes nothing once the user has gone on. */
  async function request(question: FileQuestion): Promise<void> {
    // Each request takes a number. If a slow folder has 3 and the user then opens another with 4,
    // the answer to 3 is dropped at the check below.
    latestRequest += 1
    const own = latestRequest
    note.textContent = ''
    const busy = setTimeout(() => document.body.classList.add('busy'), 150)
    const reply = (await kit.ask(question)) as FileReply
    // This comes before the check, or an outdated request could still turn on the busy state after
    // the newer one has ended it.
    clearTimeout(busy)
    if (own !== latestRequest) return
    document.body.classList.remove('busy')
    if (reply.kind === 'listing') {
      // What was typed led to a folder; the file that is to be saved keeps its name.
      if (question.kind === 'choose' && 'text' in question.target) typed = job.fileName
      showListing(reply.listing)
    }
    if (reply.kind === 'refused') note.textContent = reply.message
    if (reply.kind === 'exists' && question.kind === 'choose') {
      // The same question goes out again with the path from the reply, not the typed text, because
      // an extension may have been added. The main process runs its checks anew.
      if (await confirmReplacing(reply.name)) await request({ ...question, replace: reply.path })
    }
  }

  const go = (target: Target) =>
    request({ kind: 'go', folder: listing.path, target, filter: filter.selectedIndex })
  const choose = (target: Target) =>
    request({ kind: 'choose', folder: listing.path, target, filter: filter.selectedIndex, replace: null })

  function showListing(next: FolderListing): void {
    listing = next
    pathText.textContent = next.path
    pathText.title = next.path
    list.show(next, emptyText(next))
    // When saving, the name survives a change of folder; in the other modes the text is cleared
    // for the new listing.
    if (mode !== 'save') typed = ''
    showTyped()
    field.focus()
  }

  function emptyText({ isMissing }: FolderListing): string {
    if (isMissing) return `这个文件夹还不存在，${confirmLabel}时自动新建`
    if (mode === 'folder') return '这里没有下级文件夹'
    return job.filterLabels.length > 0 ? '这里没有这种类型的文件' : '这个文件夹是空的'
  }

  function showTyped(): void {
    // An equal value is left alone, so the selection made at the start survives the first listing.
    if (field.value !== typed) field.value = typed
    showButton()
  }

  /** The button says what it will do: enter a folder, or choose this very one. */
  function showButton(): void {
    const row = list.activeRow()
    field.setAttribute('aria-activedescendant', row ? `row-${list.activeIndex()}` : '')
    if (mode === 'save') confirm.textContent = row?.isFolder ? '打开' : confirmLabel
    if (mode === 'folder') {
      // The last part that isn't empty: /home/u/ gives u, while / has none and is shown whole.
      const current = listing.path.split(/[\\/]/).findLast((part) => part !== '') ?? listing.path
      const name = row?.name ?? (typed.trim() === '' ? current : typed.trim())
      confirm.textContent = `${confirmLabel}“${name}”`
    }
  }

  function showPicked(row: FileRow): void {
    note.textContent = ''
    // With a folder picked, the field keeps the name to save under. typed itself isn't changed
    // here, so step can bring it back.
    field.value = mode === 'save' && row.isFolder ? typed : row.name
    field.select()
    showButton()
  }

  function step(by: number): void {
    // An index below 0 counts as no row: PageUp by 8 from row 3 gives -5, which becomes -1, and
    // the typed text returns. Past the end, activate stops at the last row.
    const index = list.activeIndex() + by
    const row = list.activate(index < 0 ? -1 : index)
    if (row) showPicked(row)
    else showTyped()
  }

  /** Enter and a double press: into a folder, or the file is chosen. */
  function act(row: FileRow | undefined): void {
    if (row) (row.isFolder ? go : choose)({ name: row.name })
    else if (mode === 'folder' && typed.trim() !== '') go({ text: typed })
    else choose({ text: typed })
  }

  // Differs from act when choosing a folder: the button takes the picked folder itself, while
  // Enter goes into it.
  function press(): void {
    const row = list.activeRow()
    if (mode === 'folder') choose(row ? { name: row.name } : { text: typed })
    else act(row)
  }

  async function confirmReplacing(name: string): Promise<boolean> {
    const replace = kit.button('替换', 'danger', () => {})
    const text = kit.build('p', {}, `“${name}”已存在。替换后，原来的内容将无法找回。`)
    const answer = await kit.askInFront([kit.build('h2', {}, '替换现有文件？'), text], replace)
    field.focus()
    return answer
  }

  async function askFolderName(): Promise<void> {
    const name = kit.build('input', {
      type: 'text',
      'aria-label': '文件夹名称',
      value: '新建文件夹',
      autocomplete: 'off',
    })
    const make = kit.button('新建', 'primary', () => {})
    name.addEventListener('keydown', (event) => {
      if (event.key !== 'Enter' || kit.belongsToInput(event)) return
      // The same key would press the button that the focus returns to.
      event.preventDefault()
      make.click()
    })
    // Not awaited yet: the field has to get the focus and its selection while the question is
    // open.
    const answer = kit.askInFront([kit.build('h2', {}, '新建文件夹'), name], make)
    name.focus()
    name.select()
    if (await answer) await request({ kind: 'newFolder', folder: listing.path, name: name.value })
    field.focus()
  }

  field.addEventListener('input', () => {
    typed = field.value
    note.textContent = ''
    // When saving, typing activates no row, because Enter would then act on that row instead of
    // the new name. Empty text is kept from find, which would match the first row.
    list.activate(mode === 'save' || typed === '' ? -1 : list.find(typed))
    showButton()
  })
  field.addEventListener('keydown', (event) => {
    if (kit.belongsToInput(event)) return
    const steps: Record<string, number> = {
      ArrowDown: 1,
      ArrowUp: -1,
      PageDown: list.pageSize(),
      PageUp: -list.pageSize(),
    }
    // The order of these tests counts: Alt with the up arrow has to come before steps, which knows
    // ArrowUp as well.
    if (event.key === 'Enter') act(list.activeRow())
    else if (event.altKey && event.key === 'ArrowUp') go({ text: '..' })
    // Whoever wipes a file's name to write another one presses it once too often.
    else if (mode !== 'save' && event.key === 'Backspace' && field.value === '' && !event.repeat)
      go({ text: '..' })
    else if (steps[event.key]) step(steps[event.key]!)
    else return
    event.preventDefault()
  })
  filter.addEventListener('change', () => go({ text: '.' }))

  const cancel = () => kit.ask({ kind: 'cancel' })
  document.body.append(
    kit.build(
      'main',
      { class: `panel files ${mode}`, role: 'dialog', 'aria-labelledby': 'title' },
      kit.build('h1', { id: 'title' }, job.title),
      kit.build('div', { class: 'bar' }, up, pathText, ...(job.canCreateFolder ? [newFolder] : [])),
      kit.build(
        'div',
        { class: 'middle' },
        kit.build(
          'nav',
          { 'aria-label': '常用位置' },
          ...job.places.map((place) => {
            const button = kit.button('', 'plain', () => go({ text: place.path }))
            button.append(kit.icon(place.icon), place.label)
            return button
          }),
        ),
        list.element,
      ),
      kit.build(
        'div',
        { class: 'bar' },
        kit.build('label', { for: 'name' }, fieldLabel),
        field,
        filter.length > 1 ? filter : kit.build('span', { class: 'type' }, ...job.filterLabels),
      ),
      kit.build('div', { class: 'buttons' }, note, kit.button('取消', 'plain', cancel), confirm),
    ),
  )
  kit.handleKeys(cancel)
  showTyped()
  field.focus()
  // When saving as 凭证.xlsx, the last dot is at 2, so only 凭证 is selected and typing keeps the
  // extension.
  field.setSelectionRange(0, mode === 'save' && typed.includes('.') ? typed.lastIndexOf('.') : typed.length)
  request({ kind: 'start' })
}
