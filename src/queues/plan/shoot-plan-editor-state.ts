import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onMembershipChange } from '../../billing/on-membership-change.ts';
import { ApiError, fateOf } from '../../net/api-error.ts';
import { FormDraft } from '../../state/form-draft.ts';
import { noteSave, savesEnded } from '../../state/saving/saves-under-way.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import type { JsonObject } from '../../values/json.ts';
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

/** What is typed into the form: the plan, and a prop that is not on its list yet. */
type PlanWords = PlanFields & { readonly newProp: string };

/** A queue's plan while it is written. The service gets it with "保存"; until then it is kept as a draft. */
export class ShootPlanEditorState extends QueuePageState<ShootPlan> implements OpenPlan {
  readonly form = new PlanForm();
  readonly colours: PictureColours;
  readonly conditions: ConditionsState;
  readonly polish: PolishState;
  readonly #app: PlanScope;
  readonly #api: PlansApi;
  readonly #draft: FormDraft<PlanWords>;
  #revision: number | undefined;
  /** The plan on the service when the form was last filled or saved. */
  readonly #shown = signal<PlanFields>(readPlanFields({}));
  /** What went out last, as long as no reply tells whether it arrived. */
  readonly #sent = signal<PlanFields | undefined>(undefined);
  #saving: Promise<void> | undefined;
  /** True after a save, until another one fails or a draft brings unsaved words into the form. */
  readonly #wasSaved = signal(false);
  readonly wasSaved: ReadonlySignal<boolean> = this.#wasSaved;
  readonly #isOutdated = signal(false);
  /** Somebody else has saved the plan since. The newest one has to be loaded before this one can be saved. */
  readonly isOutdated: ReadonlySignal<boolean> = this.#isOutdated;

  readonly isDirty = computed(
    () =>
      this.reply.value !== undefined &&
      (this.#sent.value !== undefined ||
        shootPlanSignature(this.form.fields.value) !== shootPlanSignature(this.#shown.value)),
  );

  /** Also counts a typed prop that is not on the list yet: saving adds it. */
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
      empty: { ...readPlanFields({}), newProp: '' },
      join: (typed, shown, now) => ({ fields: mergePlan(typed, shown, now) }),
      edit: () => ({
        id: queueId,
        base: { ...this.#shown.value, newProp: '' },
        words: { ...this.form.fields.value, newProp: this.form.newProp.value },
        sent: this.#sent.value && { ...this.#sent.value, newProp: '' },
      }),
      show: ({ words }) => {
        this.form.fill(words);
        this.form.newProp.value = words.newProp;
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

  override get isUnsaved(): boolean {
    return !this.#draft.isKept;
  }

  get offersDraft(): boolean {
    return this.#draft.offered.value !== undefined;
  }

  protected async fetch(signal: AbortSignal): Promise<ShootPlan> {
    // An editor of the same plan may have been closed while it was still saving.
    await savesEnded(this.#app.api, 'plan', [this.queueId]);
    await this.#draft.find();
    return this.#api.fetchShootPlan(this.queueId, signal);
  }

  protected override accept(plan: ShootPlan): void {
    const before = this.#revision;
    // Unsaved words stay: saving them finds out whether somebody else was first. A reply may also be older
    // than the last save.
    if (before === undefined || (!this.isDirty.peek() && plan.revision >= before)) this.#show(plan);
    if (before === undefined) this.#draft.begin();
    this.polish.show(plan.polished);
    this.#findColours(plan);
  }

  #findColours({ items } = this.reply.peek() ?? { items: [] }): void {
    void this.newest('colours', (signal) => this.colours.find(items, signal));
  }

  /** Fills the form with the plan that the service has sent. */
  #show({ fields, revision }: ShootPlan): void {
    this.#revision = revision;
    this.#isOutdated.value = false;
    this.#sent.value = undefined;
    this.#shown.value = fields;
    const written = JSON.stringify(writePlanFields(fields));
    // Filled without need, the form would lose a space that the user has just typed at the end.
    if (JSON.stringify(this.body) !== written) this.form.fill(fields);
  }

  restoreDraft(): void {
    this.#draft.restore();
    this.#wasSaved.value = false;
  }

  discardDraft(): void {
    this.#draft.discard();
  }

  addProp(): void {
    const fault = this.form.addProp();
    if (fault) this.showError(fault, this.form.newProp);
  }

  /** For the button "保存": errors show on the page. */
  save(): Promise<boolean> {
    return this.run(
      async () => {
        await this.saveRest();
        // A new plan gets its id with the first save, whose reply doesn't tell it.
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
    this.#sent.value = undefined;
    this.#isOutdated.value = false;
    this.#wasSaved.value = true;
    // Sharing also saves, without `run`: the error of an earlier try has to go here.
    this.showError('');
    this.#shown.value = sent;
    this.#changePlan({ fields: sent, revision: this.#revision });
    await this.#draft.keepNow();
  }

  /** Saves the plan and returns its new revision. */
  async #put(words: PlanFields): Promise<number> {
    const lost = this.#sent.peek();
    if (lost) {
      // The save before got no reply. If the newest plan comes from it, nobody else was first.
      const { fields, revision } = await this.#api.fetchShootPlan(this.queueId);
      if (shootPlanSignature(fields) === shootPlanSignature(lost)) this.#revision = revision;
    }
    this.#sent.value = words;
    try {
      return await this.#api.saveShootPlan(this.queueId, words, this.#revision ?? 0);
    } catch (error) {
      if (fateOf(error) !== 'unknown') this.#sent.value = lost;
      throw error;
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
