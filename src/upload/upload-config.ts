import { type TagAddPolicy, tagAddPolicyFromJson } from '../artwork/tags/tag-add-policy.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../values/json.ts';

/** What a family of tags asks for before a work may be published. */
export interface RequiredTagRule {
  readonly rootName: string;
  readonly mode: string;
  /** What the service recognised below it is only a guess until the user has agreed. */
  readonly needsConfirm: boolean;
  /** Not taken over from the picture before. */
  readonly isOwn: boolean;
}

const suffixList = (value: unknown) => asStringList(value).map((suffix) => suffix.toLowerCase());

const megabytes = (bytes: number) => Math.round(bytes / 1_048_576);

/** Whether a tool takes files of that name. Its endings have their dots; without any it takes all. */
function takesName({ suffixes }: JsonObject, fileName: string): boolean {
  const taken = Array.isArray(suffixes) ? suffixList(suffixes) : [];
  return taken.length === 0 || taken.includes((/\.[^.]*$/.exec(fileName)?.[0] ?? '').toLowerCase());
}

/** How the service wants uploads to be. Where it says nothing, or was not asked yet, the usual counts. */
export class UploadConfig {
  readonly json: JsonObject;
  /** In lower case and without a dot; none when all are taken. */
  readonly imageSuffixes: readonly string[];

  constructor(json: JsonObject = {}) {
    this.json = json;
    this.imageSuffixes = suffixList(this.#section('files').suffixes).map((suffix) =>
      suffix.replace(/^\./, ''),
    );
  }

  #section(name: string): JsonObject {
    return asJsonMap(this.json[name]);
  }

  /** How many pictures may stand in the queue that are not done; 0 for any number. */
  get maxDraftsPerUser(): number {
    return Math.max(0, jsonIntOrNull(this.#section('drafts').max_per_user) ?? 0);
  }

  /** Of one picture, in bytes; 0 for any size. */
  get maxFileBytes(): number {
    return Math.max(0, jsonIntOrNull(this.#section('files').max_bytes) ?? 0);
  }

  get tooLargeText(): string {
    return `图片太大，单张不能超过 ${megabytes(this.maxFileBytes)} MB。`;
  }

  get fullBatchText(): string {
    return `一次最多上传 ${this.maxDraftsPerUser} 张，请先上传或移出一些。`;
  }

  get watermarkDefault(): boolean {
    return this.json.watermark_default !== false;
  }

  get trainingOptOutDefault(): boolean {
    return this.#section('training_opt_out').default === true;
  }

  get shootingParamsPublicDefault(): boolean {
    return this.#section('shooting_params_public').default !== false;
  }

  get shootingParamsPublicLabel(): string {
    return textOrEmpty(this.#section('shooting_params_public').label) || '公开拍摄参数';
  }

  get shootingParamsPublicHint(): string {
    return textOrEmpty(this.#section('shooting_params_public').hint) || '有拍摄参数可以被更好地搜索到';
  }

  /** Untouched originals may be kept, by those whom the service allows it. */
  get originalArchiveOn(): boolean {
    return this.#section('original_archive').enabled === true;
  }

  get originalArchiveLabel(): string {
    return textOrEmpty(this.#section('original_archive').label) || '上传无损原图';
  }

  /** Empty when there is nothing to say. */
  get originalArchiveHint(): string {
    return textOrEmpty(this.#section('original_archive').hint);
  }

  get originalArchiveVipPath(): string {
    return textOrEmpty(this.#section('original_archive').vip_url) || '/billing/vip';
  }

  /** Where users may add tags of their own; nothing when they may not. */
  get tagAddPolicy(): TagAddPolicy | undefined {
    return tagAddPolicyFromJson(this.json.tag_add);
  }

  /** The Chinese name of the tag that says what kind of work a new one is. */
  get defaultTypeName(): string {
    return textOrEmpty(this.json.type_default);
  }

  get requiredTags(): readonly RequiredTagRule[] {
    return asJsonMapList(this.json.required_tags).map((rule) => ({
      rootName: textOrEmpty(rule.name_zh),
      mode: textOrEmpty(rule.rule) || 'leaf',
      needsConfirm: rule.confirm === true,
      isOwn: rule.nofill === true,
    }));
  }

  /** "leaf" for what no rule speaks of. */
  requiredModeOf(rootName: string): string {
    return this.requiredTags.find((rule) => rule.rootName === rootName)?.mode ?? 'leaf';
  }
}

/** Which tools the upload page offers: none unless the app may use them at all. */
export class UploadToolSwitches {
  readonly isEnabled: boolean;
  readonly #tools: JsonObject;

  constructor(config: UploadConfig | undefined, isAreaOn: boolean) {
    const tools = config?.json.tools;
    this.#tools = asJsonMap(tools);
    this.isEnabled = isAreaOn && this.#tools === tools;
  }

  isOn(name: string): boolean {
    return this.isEnabled && this.#tools[name] === true;
  }

  section(name: string): JsonObject {
    return asJsonMap(this.#tools[name]);
  }

  /** Of the tools that bring settings of their own. */
  isSectionOn(name: string): boolean {
    return this.isEnabled && this.section(name).enabled === true;
  }

  get videoEntryOn(): boolean {
    return this.isSectionOn('video') && this.section('video').entry_enabled !== false;
  }

  /** Why no pictures can be taken out of this file; empty when they can. */
  refusalOfVideo({ name, size }: { readonly name: string; readonly size: number }): string {
    const video = this.section('video');
    if (!takesName(video, name)) return '请选择支持的视频文件';
    const most = jsonIntOrNull(video.max_bytes) ?? 0;
    return most > 0 && size > most ? `视频太大，单个不能超过 ${megabytes(most)} MB。` : '';
  }

  /** Whether a lighting diagram may have a file of that name. */
  takesLighting(fileName: string): boolean {
    return takesName(this.section('lighting'), fileName);
  }

  /** What the analysis of a pose is called where credits are counted. */
  get poseTask(): string {
    return textOrEmpty(this.section('pose_analysis').task) || 'pose_analysis';
  }
}
