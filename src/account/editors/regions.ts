import { asJsonMapList, type JsonObject, jsonIntOr, textOrEmpty } from '../../values/json.ts';
import { parseServiceTime } from '../settings/service-times.ts';

/** A city, or a country outside China. */
export interface Region {
  readonly code: string;
  readonly name: string;
  readonly shortName: string;
  /** The province of a city. */
  readonly parentName: string;
}

/** The cities where the user works; the first is the main one. */
export interface RegionSettings {
  readonly regions: readonly Region[];
  readonly isPublic: boolean;
  /** 0 for no limit. */
  readonly max: number;
  readonly editsLeft: number;
  readonly nextEditAt?: Date;
}

export interface RegionCatalog {
  readonly provinces: readonly Region[];
  readonly overseas: readonly Region[];
}

const textOnly = (value: unknown) => (typeof value === 'string' ? value : '');

export const parseRegionList = (value: unknown): readonly Region[] =>
  asJsonMapList(value).map((region) => ({
    code: textOrEmpty(region.code),
    name: textOrEmpty(region.name),
    shortName: textOnly(region.short),
    parentName: textOnly(region.parent_name),
  }));

export const parseRegionSettings = (reply: JsonObject): RegionSettings => ({
  regions: parseRegionList(reply.regions),
  isPublic: reply.public === true || reply.public === 1,
  max: jsonIntOr(reply.max, 0),
  editsLeft: jsonIntOr(reply.edits_left, 0),
  nextEditAt: parseServiceTime(reply.next_edit_at),
});

/** 杭州市 becomes 杭州; a name that consists of the suffix alone stays whole. */
export const regionName = ({ name, shortName }: Region): string =>
  shortName || name.replace(/(特别行政区|市)$/, '') || name;

export const activeRegionsText = (settings: RegionSettings | undefined): string =>
  settings?.regions.map(regionName).join(' · ') || '未填写';
