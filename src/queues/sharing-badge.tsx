import { PillTag } from '../ui/pages/cards.tsx';

/** Marks a queue that several people use. */
export const SharingBadge = () => <PillTag text="已共享" fill="var(--fill-selected)" colour="var(--ink)" />;
