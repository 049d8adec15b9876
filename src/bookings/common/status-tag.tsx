import { PillTag } from '../../ui/pages/cards.tsx';
import { byCode, orderStatus, statusLabels } from './ledger-codes.ts';

const looks = byCode(orderStatus, {
  booked: { fill: '#e7edff', colour: '#2e4fb8' },
  shot: { fill: '#fff0d9', colour: '#8a5a00' },
  retouched: { fill: '#f1ecfc', colour: '#5b34b8' },
  delivered: { fill: '#e6f5ef', colour: '#1e7a59' },
  cancelled: { fill: '#f1f0f4', colour: '#5e5868' },
});

/** How far an order is; nothing for a status that this version does not know. */
export function BookingStatusTag({ status }: { status: number }) {
  const text = statusLabels.get(status);
  const look = looks.get(status);
  return text && look ? <PillTag text={text} {...look} /> : null;
}
