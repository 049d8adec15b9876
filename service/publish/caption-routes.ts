/*
 * Serves the routes that write post texts and keeps each user's history and focus. A request goes
 * through `readWorks` and `readOrder`, which refuse bad input before anything is written or
 * charged. The resulting order goes to a writer, and `remember` files the text. `assist` is free
 * and also does video scripts, while `writeByAi` settles credits and takes captions only.
 */
import { creditsOf } from '../billing/credits.ts';
import { tagsOf } from '../catalog/tags.ts';
import {
  badRequest,
  type Call,
  get,
  type Json,
  post,
  type Route,
  type ServiceContext,
} from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { nextMoment } from '../core/moments.ts';
import { readTrimmed, wholeOf } from '../core/read-fields.ts';
import type { Work } from '../works/work.ts';
import { WorkBook } from '../works/work-book.ts';
import {
  captionLimits,
  type Focus,
  focusOptions,
  platformNames,
  readFocus,
  readOption,
  styleNames,
} from './caption-options.ts';
import { subjectOf } from './subject.ts';
import { checkTags } from './tag-check.ts';
import { type CaptionOrder, captionText, writeCaption } from './write-caption.ts';
import { writeVideo } from './write-video.ts';

const mostKept = 20;
/**
 * These words are the keys in the request's `credits` as well as the labels handed to the writer.
 */
const creditRoles = ['出镜', '摄影', '后期'];

interface CaptionBook {
  /** Each user's texts, newest first. */
  readonly history: Record<string, Json[]>;
  /**
   * Has no entry for a user who hasn't saved a focus.
   */
  readonly focus: Record<string, Focus>;
}

const captionBook = ({ store }: ServiceContext): CaptionBook =>
  store.section('captions', () => ({ history: {}, focus: {} }));

/**
 * Both records are keyed by user id, so a new one in `CaptionBook` needs its own line here.
 */
export function forgetCaptions(context: ServiceContext, hasLeft: HasLeft): void {
  const { history, focus } = captionBook(context);
  dropUsers(history, hasLeft);
  dropUsers(focus, hasLeft);
}

/**
 * Uses `readOption` just for its check: a missing or unknown `kind` is refused instead of passing
 * for a caption.
 */
const isVideo = ({ body }: Call) => readOption({ caption: '', video: '' }, body.kind) === 'video';

/** Writes texts for posts from the tags of works and the user's own notes. */
export function captionRoutes(context: ServiceContext): Route[] {
  const { store, now } = context;
  const works = new WorkBook(context);
  const book = () => captionBook(context);

  /** The chosen works. Refuses works of others, and ones that were taken down. */
  const readWorks = ({ body, userId }: Call): Work[] => {
    // Anything but a list counts as no choice. Ids may come as numbers, while works are found by
    // text.
    const ids = Array.isArray(body.image_ids) ? body.image_ids.map(String) : [];
    const own = works.madeBy(userId, userId).filter(({ state }) => state !== 'taken_down');
    // Keeps the order of the request. An id given twice yields its work twice, and both count
    // towards the limit.
    const chosen = ids.map((id) => own.find((work) => work.id === id));
    if (chosen.length > captionLimits.max_images) throw badRequest(`最多选 ${captionLimits.max_images} 张。`);
    // An id without a match has become `undefined`; this check is what makes the cast below hold.
    if (chosen.includes(undefined)) throw badRequest('有的作品已经不在你的作品里，请重新选择。');
    return chosen as Work[];
  };

  const readOrder = (call: Call, chosen: readonly Work[]): CaptionOrder => {
    const { body } = call;
    const credits = (body.credits ?? {}) as Json;
    const note = readTrimmed(body, 'note', '补充一句', captionLimits.note_max);
    const isFilm = isVideo(call);
    // Stands before the looser check because a note alone is enough for a caption but not for a
    // video.
    if (chosen.length === 0 && isFilm) throw badRequest('先选一张作品，才能生成剪辑指令。');
    if (chosen.length === 0 && note === '') throw badRequest('先选作品，或者在“补充一句”里写一句话。');
    // A caption may cover more pictures than the chosen works: with 3 chosen and a `publish_count`
    // of 5, `count` is 5. A video counts the chosen works. Credits left blank are dropped.
    return {
      subject: subjectOf(tagsOf(store), chosen),
      platform: readOption(platformNames, body.platform),
      titleStyle: readOption(styleNames, body.title_style),
      bodyStyle: readOption(styleNames, body.body_style),
      note,
      credits: creditRoles
        .map((role) => [role, readTrimmed(credits, role, role, 30)] as const)
        .filter(([, name]) => name !== ''),
      count: isFilm ? chosen.length : (wholeOf(body.publish_count) ?? chosen.length),
    };
  };

  const remember = (
    call: Call,
    chosen: readonly Work[],
    order: CaptionOrder,
    engine: string,
    text: string,
  ) => {
    const { history } = book();
    const { characters, scenes, looks } = order.subject;
    // Holds labels instead of keys, so the history can be shown without looking them up.
    // `created_at` is in UTC, cut to seconds: `2026-11-20T09:00:00.000Z` becomes `2026-11-20
    // 09:00:00`.
    const entry = {
      engine_label: engine,
      kind: call.body.kind,
      kind_label: isVideo(call) ? '剪辑指令' : '标题配文',
      platform_label: platformNames[order.platform],
      style_label: styleNames[order.bodyStyle],
      image_count: chosen.length + (wholeOf(call.body.device_count) ?? 0),
      created_at: now().toISOString().slice(0, 19).replace('T', ' '),
      tag_summary: [characters, scenes, looks].flat().join('、'),
      note: order.note,
      copy_text: text,
    };
    // The new entry goes in front, so the cut drops the oldest once there are more than 20.
    history[call.userId] = [entry, ...(history[call.userId] ?? [])].slice(0, mostKept);
  };

  const assist = (call: Call): Json => {
    const chosen = readWorks(call);
    const order = readOrder(call, chosen);
    if (isVideo(call)) {
      const script = writeVideo(order);
      remember(call, chosen, order, '免费拼装', script.text);
      return script;
    }
    const caption = writeCaption(order);
    remember(call, chosen, order, '免费拼装', captionText(caption));
    return { ...caption, engine: 'template', ai_generated: false };
  };

  const writeByAi = (call: Call): Json => {
    if (isVideo(call)) throw badRequest('剪辑指令不用 AI 生成。');
    const chosen = readWorks(call);
    // The focus comes from this request, not from the one the user has saved.
    const order = { ...readOrder(call, chosen), focus: readFocus(call.body.focus) };
    const caption = writeCaption(order);
    const credits = creditsOf(context);
    // A client that repeats a request with the same header hands over the same key. Without the
    // header, a moment from `nextMoment` takes its place.
    const key = call.headers['x-tavlo-idempotency-key'] ?? String(nextMoment(context));
    // Comes after the order has been read and the text written, so a refused request costs
    // nothing. The price is 3 plus 1 for each chosen work, so 4 works cost 7.
    credits.settle(credits.hold(call.userId, 'publish_caption', key), 3 + chosen.length);
    // Follows the credits, so that a hold that throws leaves no entry in the history.
    remember(call, chosen, order, 'AI 生成', captionText(caption));
    return { ...caption, engine: 'ai', ai_generated: true };
  };

  return [
    post('/api/publish-assist', assist),
    post('/api/publish-caption', writeByAi),
    post('/api/publish-assist/tags', (call) => checkTags(tagsOf(store), readWorks(call))),
    get('/api/publish-caption/history', ({ userId }) => ({ items: book().history[userId] ?? [] })),
    get('/api/publish-caption/focus', ({ userId }) => ({
      ...focusOptions,
      focus: book().focus[userId] ?? {},
    })),
    post('/api/publish-caption/focus', ({ userId, body }) => {
      // Replaces all four levels at once; an aspect missing from the request goes back to its
      // default instead of keeping the saved level.
      book().focus[userId] = readFocus(body.focus);
      return {};
    }),
  ];
}
