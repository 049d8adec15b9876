import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull } from '../../net/json.ts';
import { PageState } from '../../state/page-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { ImageExport } from '../export/image-export.ts';
import { readEditorConfig } from '../session/editor-config.ts';
import { EditorSession, type PickedEntry } from '../session/editor-session.ts';
import { PublishApi } from './publish-api.ts';

type AssistantApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery' | 'isNativeFeatureOn'>;

/** 选图, 修图, 文案. */
export type AssistantStep = 1 | 2 | 3;

/** The publishing assistant: from the choice of pictures over the editor to the texts. */
export class PublishAssistantState extends PageState<JsonObject> {
  readonly #app: AssistantApp;
  readonly #api: PublishApi;
  /** The publishing configuration. */
  readonly config = this.reply;
  readonly #session = signal<EditorSession | undefined>(undefined);
  /** Nothing where editing is switched off. */
  readonly session: ReadonlySignal<EditorSession | undefined> = this.#session;
  readonly exporter: ImageExport;
  readonly #step = signal<AssistantStep>(1);
  readonly step: ReadonlySignal<AssistantStep> = this.#step;
  readonly #devicePicks = signal<readonly PickedEntry[]>([]);
  /** Photos of this phone, in the order in which they were picked. */
  readonly devicePicks: ReadonlySignal<readonly PickedEntry[]> = this.#devicePicks;
  readonly chosenCount = computed(() => this.devicePicks.value.length);
  readonly maxImages = computed(() => jsonIntOrNull(asJsonMap(this.config.value?.limits).max_images) ?? 9);
  #deviceCounter = 0;

  constructor(app: AssistantApp) {
    super((error) => app.handleApiErrorWithRecovery(error, { returnTo: '/mini-apps' }));
    this.#app = app;
    this.#api = new PublishApi(app.api);
    this.exporter = new ImageExport(app.deps);
    this.register(() => {
      this.exporter.close();
      this.#session.peek()?.close();
    });
  }

  protected fetch(signal: AbortSignal): Promise<JsonObject> {
    return this.#api.fetchPublishConfig(signal);
  }

  protected override accept({ edit }: JsonObject): void {
    if (this.#session.peek() || !this.#app.isNativeFeatureOn('publish_edit')) return;
    this.#session.value = new EditorSession({
      config: readEditorConfig(edit),
      fetchWorkDetail: (workId) => this.#api.fetchWorkDetail(workId),
      fetchBytes: (link) => this.#api.fetchBytes(link),
    });
  }

  /** They stay on the phone: the editor reads them where they lie. */
  async addDeviceImages(): Promise<void> {
    const files = await this.#app.deps.pickImages({ fromCamera: false });
    if (!this.isShown) return;
    const room = this.maxImages.peek() - this.chosenCount.peek();
    const added = files.slice(0, Math.max(0, room)).map(({ name, blob }): PickedEntry => {
      const key = `d:${++this.#deviceCounter}`;
      return { source: { kind: 'device', key, workId: '', label: name, blob }, thumbUrl: '' };
    });
    this.#devicePicks.value = [...this.#devicePicks.peek(), ...added];
    if (added.length < files.length) showSnackMessage(`最多选 ${this.maxImages.peek()} 张。`);
  }

  removeDeviceImage(pick: PickedEntry): void {
    this.#devicePicks.value = this.#devicePicks.peek().filter((other) => other !== pick);
  }

  /** What the editor works on. */
  chosenImageEntries(): readonly PickedEntry[] {
    return this.#devicePicks.peek();
  }

  goToStep(step: AssistantStep): void {
    const session = this.#session.peek();
    batch(() => {
      if (step > 1) session?.syncPickedImages(this.chosenImageEntries());
      session?.clearHistories();
      this.#step.value = step;
    });
  }
}
