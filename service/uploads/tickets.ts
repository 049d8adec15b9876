/*
 * Lets a client send a file to a storage address first and name it by a token in a later request.
 * `open` notes what was announced and gives out a token and a key, `receive` takes the file for
 * the key, and `withFiles` trades tokens for files and clears up after their use. The tickets live
 * in one map in memory, and those past their time are dropped, with their files, whenever a ticket
 * is opened or taken.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { decodeJson } from '../../src/values/json.ts';
import { serviceAddress } from '../core/address.ts';
import {
  badRequest,
  type Call,
  type Json,
  openPost,
  post,
  RawReply,
  Refusal,
  type Route,
  type ServiceContext,
  type StoredFile,
} from '../core/area.ts';
import { mostPictureBytes, tooLarge } from '../core/picture-files.ts';
import { readText, readWhole } from '../core/read-fields.ts';
import { textsOf } from '../core/values.ts';
import type { UploadDesk } from './desk.ts';

export const ticketPath = '/api/upload/direct-ticket';
export const directTypes = ['image/jpeg', 'image/png', 'image/webp', 'image/tiff'];
export const tokenField = 'direct_tokens';

const storagePath = '/storage/uploads';
const purposes = ['draft', 'upload'] as const;
type Purpose = (typeof purposes)[number];
const validMs = 30 * 60_000;

/** Permits one file to be sent straight to the storage. Its token can be used once. */
interface Ticket {
  readonly userId: number;
  readonly purpose: Purpose;
  readonly name: string;
  readonly size: number;
  /** The file's name in the storage. */
  readonly key: string;
  /**
   * In milliseconds, by the service's own clock.
   */
  readonly until: number;
  /**
   * Missing until the storage has received the file.
   */
  file?: StoredFile;
}

export interface NamedFile extends StoredFile {
  readonly name: string;
}

/** All open tickets. They are lost when the service restarts: clients then send the file itself. */
export class Tickets {
  readonly #context: ServiceContext;
  readonly #tickets = new Map<string, Ticket>();

  constructor(context: ServiceContext) {
    this.#context = context;
  }

  open({ body, userId }: Call): Json {
    this.#dropOld();
    const name = readText(body, 'filename', '文件名', 500);
    const size = readWhole(body, 'size', 1, mostPictureBytes, tooLarge);
    const type = directTypes.find((one) => one === body.content_type);
    const purpose = purposes.find((one) => one === body.purpose);
    if (!type || !purpose) throw badRequest('这个文件不能直接上传。');
    // Two separate values: the key goes to the storage, the token to the request that uses the
    // file. Knowing the key isn't enough to take the file.
    const [token, key] = [randomUUID(), randomUUID()];
    const until = this.#context.now().getTime() + validMs;
    this.#tickets.set(token, { userId, purpose, name, size, key, until });
    const fields = [
      ['key', key],
      ['Content-Type', type],
    ];
    return { token, upload: { url: serviceAddress + storagePath, fields, file_field: 'file' } };
  }

  /** Plays the storage that receives the file. */
  receive({ body, files }: Call): RawReply {
    // The map is ordered by token, but the storage is told the key, so the tickets are searched.
    const ticket = [...this.#tickets.values()].find((one) => one.key === body.key);
    const file = files.find((one) => one.field === 'file');
    if (!ticket) return refusedByStorage(403, 'AccessDenied');
    // Also refuses a request without a file, as `undefined` equals no size.
    if (file?.size !== ticket.size) return refusedByStorage(400, 'EntitySizeMismatch');
    const { incoming } = this.#context.store;
    const path = join(incoming, `direct-${ticket.key}`);
    mkdirSync(incoming, { recursive: true });
    // Moved out of the request's files, since it has to outlast this request. The path follows
    // from the key, so sending again replaces the earlier file.
    renameSync(file.path, path);
    ticket.file = { path, size: file.size };
    return new RawReply(204, {});
  }

  /**
   * Passes the request's files to `use`, whether they are in the request or named by tokens. They are deleted
   * afterwards, unless `use` has moved them.
   */
  async withFiles<T>(
    call: Call,
    field: string,
    purpose: Purpose,
    use: (files: readonly NamedFile[]) => Promise<T>,
  ): Promise<T> {
    const tokens = textsOf(decodeJson(String(call.body[tokenField] ?? '')));
    // Without tokens the request's own files are used, and their removal isn't done here.
    if (tokens.length === 0) return use(call.files.filter((one) => one.field === field));
    const files = tokens.map((token) => this.#take(token, call.userId, purpose));
    try {
      return await use(files);
    } finally {
      // `force` accepts that a file is no longer there, which is so when `use` has moved it.
      for (const { path } of files) rmSync(path, { force: true });
    }
  }

  #take(token: string, userId: number, purpose: Purpose): NamedFile {
    this.#dropOld();
    const ticket = this.#tickets.get(token);
    // An unknown token ends here too, because `undefined` differs from every user id. The three
    // cases get one answer.
    if (ticket?.userId !== userId || ticket.purpose !== purpose) {
      throw new Refusal(409, 'direct_upload_ticket_invalid', '上传凭证已失效，请重试。');
    }
    // Checked before the ticket is deleted, so the token still works once the file has arrived.
    if (!ticket.file) throw new Refusal(409, 'direct_upload_object_missing', '图片没有传完，请重试。');
    this.#tickets.delete(token);
    return { ...ticket.file, name: ticket.name };
  }

  #dropOld(): void {
    for (const [token, { until, file }] of this.#tickets) {
      // A ticket whose time is reached exactly counts as old.
      if (until > this.#context.now().getTime()) continue;
      this.#tickets.delete(token);
      if (file) rmSync(file.path, { force: true });
    }
  }
}

const refusedByStorage = (status: number, code: string): RawReply =>
  new RawReply(status, { 'content-type': 'application/xml' }, `<Error><Code>${code}</Code></Error>`);

/**
 * A ticket is asked for through `post`, with `admit` before it is opened. The storage goes through
 * `openPost` and relies on the key alone.
 */
export const ticketRoutes = (desk: UploadDesk): Route[] => [
  post(ticketPath, (call) => {
    desk.admit(call);
    return desk.tickets.open(call);
  }),
  openPost(storagePath, (call) => desk.tickets.receive(call)),
];
