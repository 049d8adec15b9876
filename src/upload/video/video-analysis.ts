import { type ReadonlySignal, signal } from '@preact/signals';
import { asJsonMapList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { CutPicture } from '../pictures/cut-picture.ts';

/** An example is published with its lighting diagram. */
export type FrameRole = 'example' | 'lighting';

interface FrameFields {
  readonly isSelected: boolean;
  readonly role: FrameRole | undefined;
  /** The picture as the service has taken it from the video; `undefined` until it is loaded. */
  readonly raw: Blob | undefined;
  /** The picture without its borders, or cropped by the user. */
  readonly edited: CutPicture | undefined;
  /** Black borders are cut off automatically only once. */
  readonly wasTrimmed: boolean;
}

/** A picture out of a video. */
export class FrameCandidate {
  readonly link: string;
  /** Its time in the video. */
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

  /** The edited picture, or else the original one. */
  get picture(): Blob | undefined {
    return this.now.edited?.blob ?? this.now.raw;
  }

  change(fields: Partial<FrameFields>): void {
    this.#fields.value = { ...this.#fields.peek(), ...fields };
  }

  /** Deselecting a frame also removes its role. */
  select(isSelected: boolean): void {
    this.change(isSelected ? { isSelected } : { isSelected, role: undefined });
  }

  toggle(): void {
    this.select(!this.#fields.peek().isSelected);
  }
}

export interface VideoAnalysis {
  /** The service's id for this analysis; may be empty. */
  readonly token: string;
  readonly candidates: readonly FrameCandidate[];
}

export const videoAnalysisFromJson = ({ token, items }: JsonObject): VideoAnalysis => ({
  token: textOrEmpty(token),
  candidates: asJsonMapList(items).map((item) => new FrameCandidate(item)),
});
