import { readFile } from 'node:fs/promises';
import { limitSize } from '../../../src/images/pixels/size-limit.ts';
import { badRequest, type Call, type ServiceContext, type UploadedFile } from '../../core/area.ts';
import { blankFilmTraces } from '../../core/film-traces.ts';
import {
  damagedPicture,
  drawSent,
  openAddress,
  openUpright,
  readEach,
  typeOfPicture,
  withoutTraces,
} from '../../core/picture-files.ts';
import { type CardFiles, readTraits } from '../card-files.ts';
import { filmAddress } from '../films.ts';
import type { CardPicture } from '../saved-card.ts';

const mostFilmBytes = 20 * 1024 * 1024;

/** What a film's file begins with, from the first or the fifth byte on. */
const filmHeads = [
  ['webm', 0, '1a45dfa3'],
  ['mp4', 4, Buffer.from('ftyp').toString('hex')],
] as const;

/** How long the review of a picture takes. */
const reviewMs = 2 * 60_000;
const shownLimit = 2560;

/**
 * Reads the files of a request for a card. They are stored only once the caller asks for it, as the card may have no
 * room for them. Stored files are never deleted: an older version of the card may show them.
 */
export class Uploads {
  readonly #context: ServiceContext;
  readonly #files: CardFiles;

  constructor(context: ServiceContext, files: CardFiles) {
    this.#context = context;
    this.#files = files;
  }

  /** The pictures that can be used, and why the others can't. Throws when there are none. */
  async pictures({ files }: Call) {
    if (files.length === 0) throw badRequest('请选择图片。');
    const { taken, refusals } = await readEach(files, (file) => this.#readPicture(file));
    if (taken.length === 0) throw badRequest(refusals.join('\n'));
    const reviewedAt = this.#context.now().getTime() + reviewMs;
    const keep = (): CardPicture[] => taken.map((keepOne) => ({ file: keepOne(), reviewedAt }));
    return { keep, count: taken.length, refusals };
  }

  /** Gives a function that stores the film and its still picture, and returns their addresses. */
  async film({ files }: Call): Promise<() => { film: string; poster: string }> {
    const file = files.find(({ field }) => field === 'video');
    const frame = files.find(({ field }) => field === 'frame');
    if (!file) throw badRequest('请选择视频。');
    if (file.size > mostFilmBytes) throw badRequest('视频不能超过 20MB');
    const bytes = await readFile(file.path);
    const [ending] = filmHeads.find(([, at, head]) => bytes.toString('hex', at, at + 4) === head) ?? [];
    if (!ending) throw badRequest('只支持 MP4 和 WebM 视频。');
    blankFilmTraces(bytes, ending);
    // A film whose still picture is damaged is accepted without it.
    const keepFrame = frame && (await this.#readPicture(frame).catch(() => undefined));
    return () => ({
      film: filmAddress(this.#context.store.keepBytes(bytes, ending)),
      poster: keepFrame ? openAddress(keepFrame()) : '',
    });
  }

  async #readPicture(file: UploadedFile): Promise<() => string> {
    const { bytes, ending } = await this.#draw(file);
    const traits = await readTraits(bytes).catch(() => {
      throw damagedPicture();
    });
    return () => {
      const name = this.#context.store.keepBytes(bytes, ending);
      this.#files.keep({ file: name }, traits);
      return name;
    };
  }

  /** Encodes the picture anew, which removes its location and other metadata. */
  async #draw(file: UploadedFile): Promise<{ bytes: Uint8Array; ending: string }> {
    const { ending, pixels, upright } = await typeOfPicture(file);
    if (ending === 'gif') return withoutTraces(file);
    const { width, height } = limitSize(upright, shownLimit);
    const bytes = await drawSent(pixels, () =>
      openUpright(file.path).resize(width, height, { fit: 'fill' }).webp({ quality: 86 }).toBuffer(),
    );
    return { bytes, ending: 'webp' };
  }
}
