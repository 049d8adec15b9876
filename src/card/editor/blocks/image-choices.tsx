/*
 * Offers the corner and column choices that the picture forms share, so that labels, options and
 * fallbacks stay the same between them.
 */
import type { Options } from '../../../ui/inputs/choices.tsx';
import { type BlockFormProps, NumberChoice, TextChoice } from './fields.tsx';

// Settings that several kinds of picture blocks have in common.

const corners: Options<string> = [
  ['none', '无'],
  ['small', '小'],
  ['large', '大'],
];
const columns: Options<number> = [
  [2, '2 列'],
  [3, '3 列'],
  [4, '4 列'],
];

export const Corners = ({ form }: BlockFormProps) => (
  <TextChoice form={form} label="圆角" name="corner" fallback="small" options={corners} />
);

/**
 * The key can be changed because SplitImageForm keeps its column count under `cols`.
 */
export const Columns = ({ form, name = 'columns' }: BlockFormProps & { name?: string }) => (
  <NumberChoice form={form} label="列数" name={name} fallback={3} options={columns} />
);
