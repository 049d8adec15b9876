import { type TagAddPolicy, tagAddPolicyFromJson } from '../artwork/tags/tag-add-policy.ts';
import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../values/json.ts';

/** What has to be chosen from a tag family before a work can be published. */
export interface RequiredTagRule {
  readonly rootName: string;
  readonly mode: string;
  /** Tags of this family that the service has recognised count only once the user has confirmed them. */
  readonly needsConfirm: boolean;
  /** "沿用上一张" doesn't copy this family. */
  readonly isOwn: boolean;
}

const suffixList = (value: unknown) => asStringList(value).map((suffix) => suffix.toLowerCase());

const megabytes = (bytes: number) => Math.round(bytes / 1_048_576);

/** Whether a tool accepts a file, by its ending with the dot. Without a list it accepts all. */
function takesName({ suffixes }: JsonObject, fileName: string): boolean {
  const taken = Array.isArray(suffixes) ? suffixList(suffixes) : [];
  return taken.length === 0 || taken.includes((/\.[^.]*$/.exec(fileName)?.[0] ?? '').toLowerCase());
}

/** The service's rules for uploads, with defaults for what it doesn't say or has not sent yet. */
export class UploadConfig {
  readonly json: JsonObject;
  /** In lower case and without a dot; empty when all are accepted. */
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

  /** How many unfinished pictures the queue may have; 0 for no limit. */
  get maxDraftsPerUser(): number {
    return Math.max(0, jsonIntOrNull(this.#section('drafts').max_per_user) ?? 0);
  }

  /** The largest size of a file in bytes; 0 for no limit. */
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

  /** Whether untouched originals can be kept at all. Each user is checked separately. */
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

  /** Where users may add tags of their own; `undefined` when they may not. */
  get tagAddPolicy(): TagAddPolicy | undefined {
    return tagAddPolicyFromJson(this.json.tag_add);
  }

  /** The Chinese name of the tag for the type of work, which new pictures begin with. */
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

  /** "leaf" for families without a rule. */
  requiredModeOf(rootName: string): string {
    return this.requiredTags.find((rule) => rule.rootName === rootName)?.mode ?? 'leaf';
  }
}

/** Which tools the upload page offers. With `isAreaOn` off there are none. */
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

  /** For tools that have settings besides their switch. */
  isSectionOn(name: string): boolean {
    return this.isEnabled && this.section(name).enabled === true;
  }

  get videoEntryOn(): boolean {
    return this.isSectionOn('video') && this.section('video').entry_enabled !== false;
  }

  /** Why this video file can't be used; empty when it can. */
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

  /** The name of the pose analysis in requests for its cost. */
  get poseTask(): string {
    return textOrEmpty(this.section('pose_analysis').task) || 'pose_analysis';
  }
}
