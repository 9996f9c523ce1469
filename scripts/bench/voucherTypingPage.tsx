import '../../renderer/styles.css'
import { createRoot } from 'react-dom/client'
import { scriptBooks, toSubject } from '../../renderer/features/vouchers/books.fake.ts'
import { VoucherEntry } from '../../renderer/features/vouchers/VoucherEntry.tsx'

/** The entry screen with a large chart of subjects, and a bare field beside it. */
const codes = Array.from({ length: 3000 }, (_, index) => String(100_000 + index * 7))
scriptBooks(codes.map((code, index) => toSubject([code, `往来单位${index}`], index)))
createRoot(document.getElementById('root')!).render(
  <>
    <input type="text" aria-label="bare" />
    <VoucherEntry />
  </>,
)
