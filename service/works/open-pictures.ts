import type { ServiceContext } from '../core/area.ts';
import { openFileAt, shownTypeOf } from '../core/picture-files.ts';
import { samplePictures } from '../samples/pictures.ts';
import type { Drawn } from './draw-picture.ts';
import { hasHadId } from './picture.ts';
import { drawSize } from './uploaded-picture.ts';
import { isOriginalOpen, type Work } from './work.ts';
import { WorkBook } from './work-book.ts';

/** Pictures of works, those that the samples show elsewhere, and published files; most are for everybody. */
export class OpenPictures {
  readonly #context: ServiceContext;
  readonly #works: WorkBook;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#works = new WorkBook(context);
  }

  /** The work with that picture; nothing for one that was taken down. */
  workWith(id: string): Work | undefined {
    return this.#works.all.find(({ picture, state }) => hasHadId(picture, id) && state !== 'taken_down');
  }

  async draw(id: string, size: string, userId = 0): Promise<Drawn | undefined> {
    const sample = samplePictures.find((one) => one.id === id);
    const work = this.workWith(id);
    if (work && size === 'original' && !isOriginalOpen(work, userId)) return undefined;
    const picture = work?.picture ?? (sample && { ...sample, sample: id });
    return picture && drawSize(this.#context.store, picture, size);
  }

  file(name: string): Drawn | undefined {
    const type = shownTypeOf(name);
    const content = this.#context.store.findFile(name);
    return type && content ? { type, content } : undefined;
  }

  /** Finds a picture by the address that the service has given for it. */
  async at(address: string): Promise<Drawn | undefined> {
    const [, id = '', size = ''] = /^\/images\/storage\/([^/]+)\/([^/]+)$/.exec(address) ?? [];
    return id ? this.draw(id, size) : this.file(openFileAt(address));
  }
}
