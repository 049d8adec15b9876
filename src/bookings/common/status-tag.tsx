import { PillTag } from '../../ui/pages/cards.tsx';
import { statusLabels } from './order-labels.ts';

const looks: Readonly<Record<number, { readonly fill: string; readonly colour: string }>> = {
  1: { fill: '#e7edff', colour: '#2e4fb8' },
  2: { fill: '#fff0d9', colour: '#8a5a00' },
  3: { fill: '#f1ecfc', colour: '#5b34b8' },
  4: { fill: '#e6f5ef', colour: '#1e7a59' },
  8: { fill: '#f1f0f4', colour: '#5e5868' },
};

/** How far an order is; nothing for a status that this version does not know. */
export function BookingStatusTag({ status }: { status: number }) {
  const text = statusLabels.get(status);
  const look = looks[status];
  return text && look ? <PillTag text={text} {...look} /> : null;
}
