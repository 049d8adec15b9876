import type { ServiceContext } from '../core/area.ts';
import { openFileAt, shownTypeOf } from '../core/picture-files.ts';
import { samplePictures } from '../samples/pictures.ts';
import type { Drawn } from './draw-picture.ts';
import { drawSize } from './uploaded-picture.ts';
import type { Work } from './work.ts';
import { WorkBook } from './work-book.ts';

/** The pictures that everybody may see: of works, those that the samples show elsewhere, and published files. */
export class OpenPictures {
  readonly #context: ServiceContext;
  readonly #works: WorkBook;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#works = new WorkBook(context);
  }

  /** A work that was taken down has no picture. */
  workWith(id: string): Work | undefined {
    return this.#works.all.find((one) => one.picture.id === id && one.state !== 'taken_down');
  }

  async draw(id: string, size: string): Promise<Drawn | undefined> {
    const sample = samplePictures.find((one) => one.id === id);
    const picture = this.workWith(id)?.picture ?? (sample && { ...sample, sample: id });
    return picture && drawSize(this.#context.store, picture, size);
  }

  file(name: string): Drawn | undefined {
    const type = shownTypeOf(name);
    const content = this.#context.store.findFile(name);
    return type && content ? { type, content } : undefined;
  }

  /** By the address that the service has given for it. */
  async at(address: string): Promise<Drawn | undefined> {
    const [, id = '', size = ''] = /^\/images\/storage\/([^/]+)\/([^/]+)$/.exec(address) ?? [];
    return id ? this.draw(id, size) : this.file(openFileAt(address));
  }
}
