import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../../app-scope.ts';
import { takeFilmFrame } from '../../../images/pixels/film-frame.ts';
import { PageState } from '../../../state/page-state.ts';
import { showSnackMessage } from '../../../ui/layers/messages.tsx';
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonDoubleOrNull,
  jsonIntOrNull,
  textOrEmpty,
} from '../../../values/json.ts';
import { cardLooks } from '../../model/card-look.ts';
import type { PickedBlockImages } from '../blocks/pick-block-images.tsx';
import { uploadFilesOf } from '../blocks/upload-files.ts';
import type { CardEditorState } from '../card-editor-state.ts';
import type { CreatorApi, PictureReply } from '../creator-api.ts';
import { type Gradient, gradientChange, readGradient } from './gradient.ts';
import { type FilmSlot, filmKeys, type LooksDraft } from './looks-draft.ts';

interface LooksOptions {
  readonly layouts: readonly JsonObject[];
  readonly themes: readonly JsonObject[];
}

const memberNotice = '会员外观：可以先预览效果，开通会员后才能保存';
const largestFilm = 20 * 1024 * 1024;
const followNoticeMs = 6000;

/** How the card looks, and the ways to change it. Each choice is saved at once. */
export class LooksEditorState extends PageState<LooksOptions> {
  readonly editor: CardEditorState;
  readonly #deps: Pick<AppScope['deps'], 'pickFiles'>;
  /** What was chosen and is on its way to the service. */
  readonly #sending = signal<readonly JsonObject[]>([]);
  readonly #segment = signal<string | undefined>(undefined);
  readonly #gradient = signal<Gradient | undefined>(undefined);
  readonly #opacity = signal<number | undefined>(undefined);

  readonly page = computed(() => asJsonMap(this.editor.data.value?.page));
  readonly pageStyle = computed(() => asJsonMap(this.page.value.page_style));
  /** The saved looks, overlaid with those that are being tried out or saved. */
  readonly looks = computed<JsonObject>(() => ({
    ...this.editor.data.value?.looks,
    ...this.draft.values.value,
    ...this.#chosen.value,
  }));
  readonly #chosen = computed<JsonObject>(() => Object.assign({}, ...this.#sending.value));
  readonly layout = computed(
    () => textOrEmpty(this.#chosen.value.layout ?? this.draft.values.value.layout) || this.#savedLayout,
  );
  readonly segment: ReadonlySignal<string> = computed(
    () =>
      this.#segment.value ?? (textOrEmpty(asJsonMap(this.page.value.background_state).segment) || 'theme'),
  );
  /** The one last made here, otherwise the saved one. */
  readonly gradient = computed(() => this.#gradient.value ?? readGradient(this.pageStyle.value));
  readonly opacity = computed(() => {
    const value = this.#opacity.value ?? jsonDoubleOrNull(this.page.value.card_opacity) ?? 0.86;
    return Math.min(1, Math.max(0.55, value));
  });
  /** The id of the theme behind the card, chosen or the layout's own; empty for a gradient or picture. */
  readonly theme = computed(() => {
    if (this.#chosen.value.background_theme) return textOrEmpty(this.#chosen.value.background_theme);
    const { kind, effective_theme } = asJsonMap(this.page.value.background_state);
    return kind === 'theme' || kind === 'follow' ? textOrEmpty(effective_theme) : '';
  });

  constructor(editor: CardEditorState, app: Pick<AppScope, 'deps'>) {
    super();
    this.editor = editor;
    this.#deps = app.deps;
  }

  get draft(): LooksDraft {
    return this.editor.looksDraft;
  }

  get #savedLayout(): string {
    return textOrEmpty(this.page.value.layout) || 'classic';
  }

  protected async fetch(signal: AbortSignal): Promise<LooksOptions> {
    const { layouts, themes } = await this.editor.api.fetchLooksOptions(signal);
    return { layouts: asJsonMapList(layouts), themes: asJsonMapList(themes) };
  }

  chooseSegment(segment: string): void {
    this.#segment.value = segment;
  }

  /** Saves a choice. Without a membership, looks for members are only tried out in the editor. */
  async applyLooksChange(change: JsonObject): Promise<void> {
    if (this.isMemberOnlyChange(change)) {
      this.draft.put(change);
      showSnackMessage(memberNotice);
      return;
    }
    await this.#save(change, Object.keys(change));
  }

  isMemberOnlyChange(change: JsonObject): boolean {
    if (this.editor.data.peek()?.isMemberAllowed !== false) return false;
    const { intro_type } = { ...this.looks.peek(), ...change };
    const isForMembers = this.reply
      .peek()
      ?.layouts.some(({ key, member }) => member === true && textOrEmpty(key) === textOrEmpty(change.layout));
    return (
      ('layout' in change && isForMembers === true) ||
      textOrEmpty(change.motion_bg) !== '' ||
      (['intro_type', 'intro_image_id', 'intro_duration'].some((key) => key in change) &&
        (intro_type === 'photo' || intro_type === 'video')) ||
      change.show_brand === false
    );
  }

  /** `settled`: keys to remove from the draft once this is saved. */
  async #save(
    change: JsonObject,
    settled: readonly string[],
    { success, first }: { success?: string; first?: (api: CreatorApi) => Promise<void> } = {},
  ): Promise<boolean> {
    this.#sending.value = [...this.#sending.peek(), change];
    try {
      const send = async (api: CreatorApi) => {
        await first?.(api);
        return api.savePage(change);
      };
      const done = await this.editor.runAction(send, { success, onDone: () => this.draft.remove(settled) });
      if (done) this.#offerFormerBackground(asJsonMap(done.value.background_followed));
      return done !== undefined;
    } finally {
      this.#sending.value = this.#sending.peek().filter((one) => one !== change);
    }
  }

  /** A new layout brings its own background: a message offers to keep the former one. */
  #offerFormerBackground({ from }: JsonObject): void {
    const theme = textOrEmpty(from);
    if (theme === '' || !this.isShown) return;
    const isDark = this.reply
      .peek()
      ?.themes.some(({ id, dark }) => textOrEmpty(id) === theme && dark === true);
    const keep = () =>
      this.editor.runAction(
        (api) =>
          api.savePage({
            background_type: 'gradient',
            background_theme: theme,
            text_color: isDark ? '#F8FAFC' : '#172033',
          }),
        { success: '已保留原背景' },
      );
    showSnackMessage(`已换成${cardLooks.get(this.#savedLayout)?.name ?? ''}的配套背景 ·`, {
      ms: followNoticeMs,
      action: { label: '保留原背景', testId: 'bg-follow-keep', onTap: () => void keep() },
    });
  }

  chooseLayout(key: string): void {
    if (key !== this.layout.peek()) void this.applyLooksChange({ layout: key, background_follow: true });
  }

  /** Uploads the films first: the service refuses a look whose film it doesn't have. */
  async saveDraft(): Promise<void> {
    const { toSave, films } = this.draft;
    if (Object.keys(toSave).length === 0) return;
    const change = 'layout' in toSave ? { ...toSave, background_follow: true } : toSave;
    // Part of the same action: a look chosen while the film uploads is sent after it, and wins.
    const first = async (api: CreatorApi) => {
      for (const [slot, film] of [...films]) {
        if (toSave[filmKeys[slot]] === 'video') await uploadFilm(api, slot, film);
      }
    };
    const settled = Object.keys(this.draft.values.peek());
    await this.run(async () => void (await this.#save(change, settled, { success: '已保存', first })));
  }

  revertDraft(): void {
    this.draft.clear();
    showSnackMessage('已还原');
  }

  saveGradient(gradient: Gradient): void {
    this.#gradient.value = gradient;
    void this.applyLooksChange(gradientChange(gradient));
  }

  dragOpacity(value: number): void {
    this.#opacity.value = value;
  }

  saveOpacity(value: number): void {
    this.#opacity.value = value;
    void this.applyLooksChange({ card_opacity: Math.round(value * 100) / 100 });
  }

  async setBackgroundImage({ files, imageIds: [imageId] }: PickedBlockImages): Promise<void> {
    await this.run(async () => {
      const done = await this.editor.runAction<PictureReply>(async (api) =>
        imageId
          ? api.setBackgroundFromImage(imageId)
          : api.uploadBackground((await uploadFilesOf(files, 'background'))[0]),
      );
      if (done?.value.isReviewPending && this.isShown)
        showSnackMessage(done.value.message || '背景已提交审核');
    });
  }

  async chooseIntro(type: string): Promise<void> {
    const current = introTypeOf(this.looks.peek());
    const { looks, json } = this.editor.data.peek()!;
    if (type === 'video') {
      if (textOrEmpty(looks.intro_video_url) === '') await this.pickAndUploadVideo('intro');
      else if (current !== 'video') await this.applyLooksChange({ intro_type: 'video' });
    } else if (type === current) return;
    else if (type === 'photo') {
      const [candidate] = asJsonMapList(json.intro_candidates);
      const photo = textOrEmpty(this.looks.peek().intro_image_id) || textOrEmpty(candidate?.image_id);
      if (photo) await this.applyLooksChange({ intro_type: 'photo', intro_image_id: photo });
      else showSnackMessage('先发布一张公开作品，才能用场照淡入');
    } else await this.applyLooksChange({ intro_type: type });
  }

  async pickAndUploadVideo(slot: FilmSlot): Promise<void> {
    const key = filmKeys[slot];
    // A film picked earlier is used again, unless it is the present look: then the user wants another film.
    const kept = this.looks.peek()[key] === 'video' ? undefined : this.draft.films.get(slot);
    const [film] = kept ? [kept] : await this.#deps.pickFiles({ accept: 'video/*' });
    if (!film || !this.isShown) return;
    if (film.size > largestFilm) {
      showSnackMessage('视频不能超过 20MB');
      return;
    }
    if (this.editor.data.peek()?.isMemberAllowed === false) {
      const tryOn = async () => {
        // Nobody is to join for a film that can't be played.
        await takeFilmFrame(film);
        this.draft.put({ [key]: 'video' }, [slot, film]);
        showSnackMessage(memberNotice);
      };
      await this.run(tryOn, ({ message }) => {
        showSnackMessage(message);
        return true;
      });
      return;
    }
    await this.run(async () => {
      await this.editor.runAction((api) => uploadFilm(api, slot, film), {
        success: '视频已应用',
        onDone: () => this.draft.remove([key]),
      });
    });
  }
}

/** A background film needs a still picture: shown until the film plays, it also decides the text colour. */
async function uploadFilm(api: CreatorApi, slot: FilmSlot, film: File): Promise<void> {
  // This refuses a film that can't be played, also for the intro.
  const frame = await takeFilmFrame(film);
  await api.uploadLookVideo(slot, film, slot === 'background' ? frame : undefined);
}

/** The service says "none" or nothing for a card without an intro. */
export const introTypeOf = ({ intro_type }: JsonObject): string =>
  intro_type === 'none' ? '' : textOrEmpty(intro_type);

export const introSecondsOf = ({ intro_duration }: JsonObject): number => jsonIntOrNull(intro_duration) ?? 1;
