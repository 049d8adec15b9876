import { computed, type ReadonlySignal, signal } from '@preact/signals';

let count = 0;

/** A film in the page that may want to play. */
export class Film {
  readonly priority: number;
  readonly serial = count++;

  constructor(priority: number) {
    this.priority = priority;
  }

  isBefore(other: Film): boolean {
    return this.priority === other.priority ? this.serial > other.serial : this.priority > other.priority;
  }
}

const ready = signal<readonly Film[]>([]);

/** Of all films that could play one does: the most important, and among those the newest. */
export const playingFilm: ReadonlySignal<Film | undefined> = computed(() =>
  ready.value.reduce<Film | undefined>((best, one) => (best?.isBefore(one) ? best : one), undefined),
);

/** The film could play from now on; returns the undo. */
export function offerFilm(film: Film): () => void {
  ready.value = [...ready.peek(), film];
  return () => {
    ready.value = ready.peek().filter((one) => one !== film);
  };
}
