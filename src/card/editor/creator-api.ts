/*
 * Turns the actions of the card editor into requests to the service, and the replies into values
 * that the editor can use. Public methods choose the path and the fields; nearly all then go
 * through a few private helpers, which put the root in front, add the session scope and hand the
 * request to the shared client. Some replies are passed on as raw JSON, others are reduced to an
 * id, a message, a picture reply or a `CardView`. Nothing is kept between calls and no failure is
 * caught here, so a rejected request reaches the caller.
 */
import type { ApiClient, RequestOptions, SessionOptions } from '../../net/api-client.ts';
import { type MultipartOptions, type UploadFile, uploadMultipart } from '../../net/multipart-upload.ts';
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIntOr,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { CardView } from '../model/card-view.ts';

/** How much of a style is taken over: its look alone, or its blocks too. */
export type StyleMode = 'appearance' | 'structure';

/**
 * One page of a longer list. While `hasMore` is true, `nextOffset` is what `fetchPickerWorks` is
 * to be given next.
 */
export interface PickerWorksPage {
  readonly items: readonly JsonObject[];
  readonly hasMore: boolean;
  readonly nextOffset: number;
}

const root = '/api/creator';
/**
 * Card previews and the layouts are read below this root; all other requests use `root`.
 */
const appRoot = '/api/app/v1/creator';

/** The reply to an uploaded or chosen picture. */
export interface PictureReply {
  /**
   * 0 when the reply names no block, so test it before using it as an id.
   */
  readonly blockId: number;
  /** The picture waits for its review: until then only its owner sees it. */
  readonly isReviewPending: boolean;
  readonly message: string;
}

/**
 * Only a literal `true` counts as pending: a missing `review_pending`, or a 1, reads as false.
 */
const pictureReply = (reply: JsonObject): PictureReply => ({
  blockId: blockIdIn(reply),
  isReviewPending: reply.review_pending === true,
  message: textOrEmpty(reply.message),
});

/**
 * The id may stand at the top of the reply or inside its `block`: `{ block: { block_id: 7 } }`
 * gives 7. The top one wins when both are there.
 */
const blockIdIn = (reply: JsonObject) =>
  jsonIntOrNull(reply.block_id) ?? jsonIntOrNull(asJsonMap(reply.block).block_id) ?? 0;

/** The requests that change the user's own card. With a session in `scope`, they fail once it has ended. */
export class CreatorApi {
  readonly #client: ApiClient;
  /**
   * Spread into every request first, so an option of the same name given with a single call
   * replaces it.
   */
  readonly #scope: SessionOptions;

  constructor(client: ApiClient, scope: SessionOptions = {}) {
    this.#client = client;
    this.#scope = scope;
  }

  fetchPage(signal?: AbortSignal): Promise<JsonObject> {
    return this.#get('/page', signal);
  }

  /** With `keepalive` it arrives although the app closes. */
  savePage(changes: JsonObject, options?: Pick<RequestOptions, 'keepalive'>): Promise<JsonObject> {
    return this.#post('/page', changes, options);
  }

  /** The id of the new block; 0 when the service doesn't say. */
  async createBlock(type: string, config: JsonObject, content?: JsonObject): Promise<number> {
    return blockIdIn(await this.#post('/blocks', { block_type: type, config, content }));
  }

  async saveBlock(
    id: number,
    changes: JsonObject,
    options?: Pick<RequestOptions, 'keepalive'>,
  ): Promise<JsonObject> {
    // Gives the block as the reply describes it, not the whole reply.
    return asJsonMap((await this.#post(`/blocks/${id}`, changes, options)).block);
  }

  async deleteBlock(id: number): Promise<void> {
    await this.#delete(`/blocks/${id}`);
  }

  /** All blocks of the card, in their new order. */
  async reorderBlocks(ids: readonly number[]): Promise<void> {
    await this.#post('/blocks/reorder', { ids });
  }

  async uploadImageBlock(type: string, file: UploadFile, options?: MultipartOptions): Promise<PictureReply> {
    // The type is sent for `image_split` alone; with any other type the request has no such field.
    // As `fields` stands after the spread, it also replaces `fields` from `options`, even when it
    // is undefined.
    const fields = type === 'image_split' ? { block_type: type } : undefined;
    return pictureReply(await this.#upload('/blocks/image', { ...options, files: [file], fields }));
  }

  async createBlockFromImage(type: string, imageId: string): Promise<PictureReply> {
    return pictureReply(await this.#post('/blocks/ref', { block_type: type, image_id: imageId }));
  }

  /** Gives a line for each file that the service refused: its name and the reason. */
  async uploadBlockImages(
    id: number,
    files: readonly UploadFile[],
    options?: MultipartOptions,
  ): Promise<readonly string[]> {
    const { refusals } = await this.#upload(`/blocks/${id}/images/batch`, { ...options, files });
    // A refused file doesn't reject the promise, so callers have to look at the lines. Empty ones
    // are dropped: `['a.jpg: too large', '']` gives one line. A reply without a list gives none.
    return Array.isArray(refusals) ? refusals.map(textOrEmpty).filter(Boolean) : [];
  }

  async uploadBlockImage(id: number, file: UploadFile, options?: MultipartOptions): Promise<void> {
    await this.#upload(`/blocks/${id}/image`, { ...options, files: [file] });
  }

  async addBlockImageRefs(id: number, imageIds: readonly string[]): Promise<void> {
    await this.#post(`/blocks/${id}/refs`, { image_ids: imageIds });
  }

  /** `place` counts from 0. */
  async deleteBlockImage(id: number, place: number): Promise<void> {
    // The picture is named by its position alone, so `place` must fit the order that the service
    // has at that moment.
    await this.#delete(`/blocks/${id}/images/${place}`);
  }

  async fetchPickerWorks(offset: number, signal?: AbortSignal): Promise<PickerWorksPage> {
    const query = { offset: String(offset) };
    const reply = await this.#get('/picker/works', signal, query);
    return {
      items: asJsonMapList(reply.items),
      hasMore: reply.has_more === true,
      nextOffset: jsonIntOr(reply.next_offset, offset),
    };
  }

  /** `frame` is a picture of the film, for when it doesn't play. */
  async uploadLookVideo(slot: 'intro' | 'background', film: File, frame?: Blob): Promise<void> {
    const files: UploadFile[] = [{ fieldName: 'video', fileName: film.name, content: film }];
    // A `Blob` has no name of its own, unlike the `File` above, so the frame is given a fixed one.
    if (frame) files.push({ fieldName: 'frame', fileName: 'frame.jpg', content: frame });
    await this.#upload('/looks/video', { files, fields: { slot } });
  }

  async uploadBackground(file: UploadFile, options?: MultipartOptions): Promise<PictureReply> {
    return pictureReply(await this.#upload('/background', { ...options, files: [file] }));
  }

  async setBackgroundFromImage(imageId: string): Promise<PictureReply> {
    return pictureReply(await this.#post('/background/ref', { image_id: imageId }));
  }

  fetchLooksOptions(signal?: AbortSignal): Promise<JsonObject> {
    // Goes to the client directly, because `#get` would put the other root in front.
    return this.#client.requestJson('GET', `${appRoot}/layouts`, { ...this.#scope, signal });
  }

  fetchTemplates(signal?: AbortSignal): Promise<JsonObject> {
    return this.#get('/templates', signal);
  }

  applyTemplate(id: string, mode: StyleMode): Promise<JsonObject> {
    return this.#post('/templates/apply', { id, mode });
  }

  fetchStyleShareState(signal?: AbortSignal): Promise<JsonObject> {
    return this.#get('/style-share/state', signal);
  }

  createStyleShare(name: string, showsAuthor: boolean): Promise<JsonObject> {
    return this.#post('/style-share', { name, show_author: showsAuthor });
  }

  /** `text` is whatever the user pasted, with the share code somewhere in it. */
  lookupStyleShare(text: string): Promise<JsonObject> {
    return this.#post('/style-share/lookup', { text });
  }

  applyStyleShare(code: string, mode: StyleMode): Promise<JsonObject> {
    return this.#post('/style-share/apply', { code, mode });
  }

  async revokeStyleShare(code: string): Promise<void> {
    // The code is text within a path: encoded, `a/b` becomes `a%2Fb` and stays one segment. The
    // ids in other paths are numbers and don't need this.
    await this.#post(`/style-share/${encodeURIComponent(code)}/revoke`, {});
  }

  async undoStyleImport(importId: number): Promise<void> {
    await this.#post('/style-share/undo', { import_id: importId });
  }

  async restoreStyleBackup(): Promise<void> {
    await this.#post('/style-share/restore-backup', {});
  }

  async restoreOriginalStyle(): Promise<void> {
    await this.#post('/style-share/restore-original', {});
  }

  /** The own card as it would be with that style. */
  fetchStylePreviewCard(
    style: { readonly code: string } | { readonly template: string },
    mode: StyleMode,
    signal?: AbortSignal,
  ): Promise<CardView> {
    // The query holds `mode` and either `code` or `template`, whichever the caller's `style` has.
    return this.#card('/style-preview/card', { ...style, mode }, signal);
  }

  fetchVersions(signal?: AbortSignal): Promise<JsonObject> {
    return this.#get('/versions', signal);
  }

  async saveVersion(note: string): Promise<void> {
    await this.#post('/versions', { note });
  }

  async restoreVersion(id: number): Promise<string> {
    return textOrEmpty((await this.#post(`/versions/${id}/restore`, { confirm: true })).message);
  }

  async deleteVersion(id: number): Promise<void> {
    await this.#delete(`/versions/${id}`);
  }

  fetchVersionCard(id: number, signal?: AbortSignal): Promise<CardView> {
    return this.#card(`/versions/${id}/card`, {}, signal);
  }

  /**
   * Shared by both previews. The card is taken from the reply's `card` field and wrapped, so
   * callers never see the raw reply.
   */
  async #card(path: string, query: Readonly<Record<string, string>>, signal?: AbortSignal) {
    const reply = await this.#client.requestJson('GET', appRoot + path, { ...this.#scope, query, signal });
    return new CardView(asJsonMap(reply.card));
  }

  #get(path: string, signal?: AbortSignal, query?: Readonly<Record<string, string>>): Promise<JsonObject> {
    return this.#client.requestJson('GET', root + path, { ...this.#scope, query, signal });
  }

  #post(path: string, body: JsonObject, options?: RequestOptions): Promise<JsonObject> {
    // `body` comes last, so nothing in `options` can take its place.
    return this.#client.requestJson('POST', root + path, { ...this.#scope, ...options, body });
  }

  #delete(path: string): Promise<JsonObject> {
    return this.#client.requestJson('DELETE', root + path, this.#scope);
  }

  #upload(path: string, options: MultipartOptions): Promise<JsonObject> {
    // `options` wins over the scope. The callers above set `files` after spreading their own
    // options, so a caller's `options` can't swap the files.
    return uploadMultipart(this.#client, root + path, { ...this.#scope, ...options });
  }
}
