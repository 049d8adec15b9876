import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onMembershipChange } from '../../billing/on-membership-change.ts';
import { ApiError } from '../../net/api-error.ts';
import type { LeftDraft } from '../../state/draft-store.ts';
import { FormDraft } from '../../state/form-draft.ts';
import { noteSave, savesEnded } from '../../state/saving/saves-under-way.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import { asJsonMapList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { PictureColours } from '../picture-colours.ts';
import { PlansApi } from '../plans-api.ts';
import { onQueueChanged } from '../queue-news.ts';
import { QueuePageState } from '../queue-page-state.ts';
import {
  type OpenPlan,
  type PlanFields,
  type PlanShare,
  readPlanFields,
  type ShootPlan,
  shootPlanSignature,
  writePlanFields,
} from '../shoot-plan.ts';
import { conditionsQuery } from './conditions-query.ts';
import { ConditionsState } from './conditions-state.ts';
import { mergePlan } from './merge-plan.ts';
import { PlanForm } from './plan-form.ts';
import { PolishState } from './polish-state.ts';

export type PlanScope = Pick<
  AppScope,
  'api' | 'billingAccount' | 'deps' | 'handleApiErrorWithRecovery' | 'images'
>;

/** A draft tells itself over which plan it was written: it outlives what others save meanwhile. */
const draftVersion = 'any';

/** As a draft says it of a form that the service has taken. */
const draftOf = (fields: PlanFields): JsonObject => ({
  ...writePlanFields(fields),
  new_prop: '',
  over: writePlanFields(fields),
  sent: [],
});

/** A queue's plan while it is written. The service gets it with "保存"; until then it is kept as a draft. */
export class ShootPlanEditorState extends QueuePageState<ShootPlan> implements OpenPlan {
  readonly form = new PlanForm();
  readonly colours: PictureColours;
  readonly conditions: ConditionsState;
  readonly polish: PolishState;
  readonly #app: PlanScope;
  readonly #api: PlansApi;
  readonly #draft: FormDraft;
  #stored: readonly LeftDraft[] = [];
  #revision: number | undefined;
  /** What the service had when the form was last filled or saved. */
  readonly #shown = signal<PlanFields>(readPlanFields({}));
  /** What was sent without an answer: the service may have it, and not what it had before. */
  readonly #unanswered = signal<readonly PlanFields[]>([]);
  #saving: Promise<void> | undefined;
  /** Until words come into the form that the service has not, other than by typing on. */
  readonly #wasSaved = signal(false);
  readonly wasSaved: ReadonlySignal<boolean> = this.#wasSaved;
  readonly #isOutdated = signal(false);
  /** Somebody else has saved since: only over the newest plan can this one be saved. */
  readonly isOutdated: ReadonlySignal<boolean> = this.#isOutdated;

  readonly isDirty = computed(
    () =>
      this.reply.value !== undefined &&
      (this.#unanswered.value.length > 0 ||
        shootPlanSignature(this.form.fields.value) !== shootPlanSignature(this.#shown.value)),
  );

  /** Also a prop that is not on the list yet: saving puts it there. */
  readonly hasUnsaved = computed(() => this.isDirty.value || this.form.newProp.value.trim() !== '');

  constructor(app: PlanScope, queueId: number) {
    super(app, queueId);
    this.#app = app;
    this.#api = new PlansApi(app.api);
    this.colours = new PictureColours(app);
    this.conditions = new ConditionsState(
      this.#api,
      computed(() => this.reply.value && conditionsQuery(this.reply.value, this.form)),
    );
    this.polish = new PolishState(this.#api, queueId);
    this.#draft = new FormDraft({
      deps: app.deps,
      kind: 'shoot-plan',
      id: queueId,
      write: () => ({
        ...writePlanFields(this.form.fields.value),
        new_prop: this.form.newProp.value,
        over: writePlanFields(this.#shown.value),
        sent: this.#unanswered.value.map(writePlanFields),
      }),
      read: (draft) => {
        this.form.fill(this.#merged(draft));
        this.form.newProp.value = textOrEmpty(draft.new_prop) || this.form.newProp.peek();
      },
    });
    this.include(this.conditions);
    this.include(this.polish);
    this.register(() => this.#draft.close());
    this.register(app.deps.network.onBack(() => this.#findColours()));
    this.register(onMembershipChange(app.billingAccount, () => void this.follow()));
    this.register(onQueueChanged((id) => void (id === queueId && this.follow()), this));
  }

  get body(): JsonObject {
    return writePlanFields(this.form.fields.peek());
  }

  get offersDraft(): boolean {
    return this.#draft.isOffered.value;
  }

  protected async fetch(signal: AbortSignal): Promise<ShootPlan> {
    // The same plan may have been left while it was being saved.
    await savesEnded(this.#app.api, 'plan', [this.queueId]);
    const plan = await this.#api.fetchShootPlan(this.queueId, signal);
    if (this.#revision === undefined) this.#stored = await this.#draft.stored(draftVersion);
    return plan;
  }

  protected override accept(plan: ShootPlan): void {
    const before = this.#revision;
    // Typed words stay: saving them tells whether somebody else was first. And an answer may be older than a save.
    if (before === undefined || (!this.isDirty.peek() && plan.revision >= before))
      this.#show(plan, this.#stored);
    this.#stored = [];
    this.polish.show(plan.polished);
    this.#findColours(plan);
  }

  #findColours({ items } = this.reply.peek() ?? { items: [] }): void {
    void this.newest('colours', (signal) => this.colours.find(items, signal));
  }

  /** Fills the form with what the service has. */
  #show({ fields, revision }: ShootPlan, stored?: readonly LeftDraft[]): void {
    this.#revision = revision;
    this.#isOutdated.value = false;
    this.#unanswered.value = [];
    this.#shown.value = fields;
    const written = JSON.stringify(writePlanFields(fields));
    // Written back without need it would take a blank from someone typing.
    if (JSON.stringify(this.body) !== written) this.form.fill(fields);
    this.#draft.begin(draftOf(fields), stored);
    this.#dropKnownDrafts();
  }

  /** The form as it would be with the draft's changes in it. */
  #merged(draft: JsonObject): PlanFields {
    const now = this.form.fields.peek();
    // Of what was sent without an answer the service may have taken the last word, and the draft went on from there.
    const arrived = asJsonMapList(draft.sent)
      .map(readPlanFields)
      .find((sent) => shootPlanSignature(sent) === shootPlanSignature(now));
    return mergePlan(readPlanFields(draft), arrived ?? readPlanFields(draft.over), now);
  }

  /** A draft that has reached the service after all is none. */
  #dropKnownDrafts(): void {
    const isNews = (draft: JsonObject) =>
      !['', this.form.newProp.peek()].includes(textOrEmpty(draft.new_prop)) ||
      shootPlanSignature(this.#merged(draft)) !== shootPlanSignature(this.form.fields.peek());
    let draft = this.#draft.offered.peek();
    while (draft && !isNews(draft)) {
      this.#draft.discard();
      draft = this.#draft.offered.peek();
    }
  }

  restoreDraft(): void {
    this.#draft.restore();
    this.#wasSaved.value = false;
    this.#dropKnownDrafts();
  }

  discardDraft(): void {
    this.#draft.discard();
    this.#dropKnownDrafts();
  }

  addProp(): void {
    const fault = this.form.addProp();
    if (fault) this.showError(fault, this.form.newProp);
  }

  /** For the button: what goes wrong stands on the page. */
  save(): Promise<boolean> {
    return this.run(
      async () => {
        await this.saveRest();
        // The service may name a plan only once it exists, and tells the name to those who read it.
        if (!this.reply.peek()?.id) void this.follow();
      },
      recoverInForm(this, this.#recoverFromSave),
    );
  }

  readonly #recoverFromSave = (error: ApiError) => error.status !== 409 && this.recover(error);

  async saveRest(): Promise<void> {
    while (this.#saving) await this.#saving.catch(() => {});
    const fault = this.form.addProp();
    if (this.isDirty.peek()) {
      this.#saving = this.#send(this.form.fields.peek()).finally(() => {
        this.#saving = undefined;
      });
      noteSave(this.#app.api, 'plan', this.queueId, this.#saving);
      await this.#saving;
    }
    if (fault) this.showError(fault, this.form.newProp);
  }

  async #send(sent: PlanFields): Promise<void> {
    try {
      this.#revision = await this.#put(sent);
    } catch (error) {
      this.#wasSaved.value = false;
      this.#isOutdated.value = error instanceof ApiError && error.status === 409;
      throw error;
    }
    this.#unanswered.value = [];
    this.#isOutdated.value = false;
    this.#wasSaved.value = true;
    // Sharing saves too: what was said of an earlier try is over.
    this.showError('');
    this.#shown.value = sent;
    this.#changePlan({ fields: sent, revision: this.#revision });
    await this.#draft.settle({ sent: draftOf(sent), id: this.queueId, version: draftVersion });
    this.#dropKnownDrafts();
  }

  /** Gives the plan's new revision. */
  async #put(sent: PlanFields): Promise<number> {
    const revision = this.#revision ?? 0;
    const unanswered = this.#unanswered.peek();
    this.#unanswered.value = [...unanswered, sent];
    try {
      return await this.#api.saveShootPlan(this.queueId, sent, revision);
    } catch (error) {
      if (!(error instanceof ApiError) || error.fate === 'unknown') throw error;
      this.#unanswered.value = unanswered;
      if (error.status !== 409) throw error;
      const { fields, revision: now } = await this.#api.fetchShootPlan(this.queueId);
      const there = shootPlanSignature(fields);
      if (there === shootPlanSignature(sent)) return now;
      // It was this form that was first, by a save whose answer was lost.
      const isOwn = unanswered.some((earlier) => shootPlanSignature(earlier) === there);
      if (!isOwn || now === revision) throw error;
      this.#revision = now;
      return this.#put(sent);
    }
  }

  /** Shows what somebody else has saved; what was typed here is offered over it. */
  async showNewest(): Promise<void> {
    await this.run(
      async () => {
        const plan = await this.#api.fetchShootPlan(this.queueId, this.closed);
        this.#draft.setAside();
        this.replace(plan);
        this.#show(plan);
      },
      recoverInForm(this, this.recover),
    );
  }

  takeShare(share: PlanShare): void {
    this.#changePlan({ share });
  }

  #changePlan(change: Partial<ShootPlan>): void {
    const plan = this.reply.peek();
    if (plan) this.replace({ ...plan, ...change });
  }
}
