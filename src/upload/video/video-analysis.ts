import { type ReadonlySignal, signal } from '@preact/signals';
import { asJsonMapList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { CutPicture } from '../pictures/cut-picture.ts';

/** An example is published with its lighting diagram. */
export type FrameRole = 'example' | 'lighting';

interface FrameFields {
  readonly isSelected: boolean;
  readonly role: FrameRole | undefined;
  /** As the service took it out of the video; nothing until it is here. */
  readonly raw: Blob | undefined;
  /** Without its borders, or the part that the user has chosen. */
  readonly edited: CutPicture | undefined;
  /** Its borders are looked for by themselves only once. */
  readonly wasTrimmed: boolean;
}

/** A picture out of a video. */
export class FrameCandidate {
  readonly link: string;
  /** When it is seen in the video. */
  readonly seconds: number;
  readonly #fields = signal<FrameFields>({
    isSelected: true,
    role: undefined,
    raw: undefined,
    edited: undefined,
    wasTrimmed: false,
  });
  readonly fields: ReadonlySignal<FrameFields> = this.#fields;

  constructor({ url, time }: JsonObject) {
    this.link = textOrEmpty(url);
    this.seconds = typeof time === 'number' ? time : 0;
  }

  get now(): FrameFields {
    return this.#fields.value;
  }

  /** What stands for it now. */
  get picture(): Blob | undefined {
    return this.now.edited?.blob ?? this.now.raw;
  }

  change(fields: Partial<FrameFields>): void {
    this.#fields.value = { ...this.#fields.peek(), ...fields };
  }

  /** One that isn't taken has no role. */
  select(isSelected: boolean): void {
    this.change(isSelected ? { isSelected } : { isSelected, role: undefined });
  }

  toggle(): void {
    this.select(!this.#fields.peek().isSelected);
  }
}

export interface VideoAnalysis {
  /** By which the service knows the pictures; may be empty. */
  readonly token: string;
  readonly candidates: readonly FrameCandidate[];
}

export const videoAnalysisFromJson = ({ token, items }: JsonObject): VideoAnalysis => ({
  token: textOrEmpty(token),
  candidates: asJsonMapList(items).map((item) => new FrameCandidate(item)),
});
