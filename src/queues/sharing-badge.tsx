import { PillTag } from '../ui/pages/cards.tsx';

/** More people than one use this queue. */
export const SharingBadge = () => <PillTag text="已共享" fill="var(--fill-selected)" colour="var(--ink)" />;
