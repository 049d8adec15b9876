import { randomInt } from 'node:crypto';
import { isDeepStrictEqual } from 'node:util';
import { badRequest, notFound, type ServiceContext } from '../../core/area.ts';
import type { HasLeft } from '../../core/leavers.ts';
import { dropFrom } from '../../core/lists.ts';
import type { CardPattern } from './card-pattern.ts';

/** A card's style that its owner has published under a code. */
export interface StyleShare {
  readonly code: string;
  readonly ownerId: number;
  readonly name: string;
  readonly showsAuthor: boolean;
  readonly pattern: CardPattern;
  revoked: boolean;
}

/** The most styles that one user can share. As many revoked ones stay in the list. */
const mostShares = 100;

/** Without letters that are taken for digits or for one another. */
const characters = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const group = (): string =>
  Array.from({ length: 4 }, () => characters[randomInt(characters.length)]).join('');
const written = new RegExp(`TV-([${characters}]{4})-([${characters}]{4})`, 'i');

/** All styles that have been published. */
export class StyleShares {
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  get #all(): StyleShare[] {
    return this.#context.store.section('style-shares', () => ({ all: [] as StyleShare[] })).all;
  }

  forget(hasLeft: HasLeft): void {
    dropFrom(this.#all, ({ ownerId }) => hasLeft(ownerId));
  }

  /** The newest first. */
  of(userId: number): StyleShare[] {
    return this.#all.filter(({ ownerId }) => ownerId === userId).reverse();
  }

  /** The same style under the same name keeps its code: a request can arrive twice. */
  add(fields: Omit<StyleShare, 'code' | 'revoked'>): StyleShare {
    const same = this.#all.find(({ code, ...one }) => isDeepStrictEqual(one, { ...fields, revoked: false }));
    if (same) return same;
    let code = '';
    do code = `TV-${group()}-${group()}`;
    while (this.#all.some((one) => one.code === code));
    const own = this.of(fields.ownerId);
    if (own.filter(({ revoked }) => !revoked).length >= mostShares) {
      throw badRequest(`最多分享 ${mostShares} 个模板，请先停止分享一些。`);
    }
    const spent = new Set(own.filter(({ revoked }) => revoked).slice(mostShares));
    dropFrom(this.#all, (one) => spent.has(one));
    const share = { code, ...fields, revoked: false };
    this.#all.push(share);
    return share;
  }

  /** The share whose code stands somewhere in the text. */
  find(text: string): StyleShare {
    const code = written.exec(text)?.[0].toUpperCase();
    if (!code) throw notFound('没有认出分享码，格式是 TV-XXXX-XXXX。');
    const share = this.#all.find((one) => one.code === code);
    if (!share || share.revoked) throw notFound('这个分享码不存在或已停止分享。');
    return share;
  }
}
