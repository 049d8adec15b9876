import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { badRequest, type Call, type ServiceContext, type UploadedFile } from '../../core/area.ts';
import { blankFilmTraces } from '../../core/film-traces.ts';
import { drawInTurn, typeOfPicture } from '../../core/picture-files.ts';
import { filmAddress } from '../films.ts';
import type { CardPicture } from '../saved-card.ts';

const mostFilmBytes = 20 * 1024 * 1024;

/** What a film's file begins with, from the first or the fifth byte on. */
const filmHeads = [
  ['webm', 0, '1a45dfa3'],
  ['mp4', 4, Buffer.from('ftyp').toString('hex')],
] as const;

/** How long somebody takes to look at a picture. */
const reviewMs = 2 * 60_000;
const longestEdge = 2560;

/**
 * Takes the files of a request for a card. They are read first and kept only when they are wanted: the same
 * request may have come before. None is ever removed, since an older version of the card may show it.
 */
export class Uploads {
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  async pictures({ files }: Call): Promise<() => CardPicture[]> {
    if (files.length === 0) throw badRequest('请选择图片。');
    const names = await Promise.all(files.map((file) => this.#read(file)));
    const reviewedAt = this.#context.now().getTime() + reviewMs;
    return () => names.map((keep) => ({ file: keep(), reviewedAt }));
  }

  /** Gives the address at which a film plays. */
  async film({ files: [file] }: Call): Promise<() => string> {
    if (!file) throw badRequest('请选择视频。');
    if (file.size > mostFilmBytes) throw badRequest('视频不能超过 20MB');
    const bytes = await readFile(file.path);
    const [ending] = filmHeads.find(([, at, head]) => bytes.toString('hex', at, at + 4) === head) ?? [];
    if (!ending) throw badRequest('只支持 MP4 和 WebM 视频。');
    blankFilmTraces(bytes, ending);
    return () => filmAddress(this.#context.store.keepBytes(bytes, ending));
  }

  async #read(file: UploadedFile): Promise<() => string> {
    const { store } = this.#context;
    const { ending, pixels } = await typeOfPicture(file);
    if (ending === 'gif') return () => store.keepFile(file, ending);
    // Drawn anew it no longer says where it was taken.
    const bytes = await drawInTurn(pixels, () =>
      sharp(file.path)
        .autoOrient()
        .resize(longestEdge, longestEdge, { fit: 'inside', withoutEnlargement: true })
        .webp({ quality: 86 })
        .toBuffer(),
    );
    return () => store.keepBytes(bytes, 'webp');
  }
}
