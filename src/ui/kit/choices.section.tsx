/*
 * Puts the choice controls, chips, switches and image tile marks side by side, with a few signals
 * behind them. Controls that share a signal move together, so one tap shows the same state in
 * several looks. Handlers write to the signal, the component reads it and renders again, and the
 * new value goes down as plain props. Samples that take `nothing` keep a fixed state.
 */
import { signal } from '@preact/signals';
import { ChipWrap } from '../inputs/buttons.tsx';
import {
  ChoiceChip,
  ChoiceChipGroup,
  ChoicePill,
  RadioOptionTiles,
  SegmentedChoice,
  TagChipView,
  ToggleChip,
  WatermarkModeChoice,
} from '../inputs/choices.tsx';
import { ColourSwatch } from '../inputs/colour-swatch.tsx';
import { OptionTile } from '../inputs/option-tile.tsx';
import { SliderRow } from '../inputs/slider-row.tsx';
import {
  GalleryOrderBadge,
  RoundCheckBox,
  SelectableImageTile,
  SwitchRow,
  ToggleSwitch,
} from '../inputs/switches.tsx';
import { WorkTileBadges } from '../pictures/work-tile-badges.tsx';
import { longText, nothing, States } from './sample.tsx';

export const title = 'Choices and switches';

/**
 * `as const` keeps the pairs as tuples with literal values, so the list can be mapped as `[value,
 * label]` without turning into arrays of loose strings.
 */
const options = [
  ['now', '本次'],
  ['past', '历史'],
  ['all', '全部'],
] as const;
/**
 * The last label is overlong on purpose, and 'other' is the selected value where this list is
 * used, so wrapping and the selected look are seen together.
 */
const reasons = [
  ['theft', '盗图或冒用'],
  ['ad', '广告'],
  ['other', longText],
] as const;
/**
 * Typed as `string` rather than inferred from the options, so that `choose` can take a value from
 * any of the controls.
 */
const chosen = signal<string>('now');
const mode = signal('none');
/**
 * One boolean for the chips, switches, check boxes, rows and the like mark. Samples given
 * `!on.value` show the opposite state, so both looks are visible at any time.
 */
const on = signal(true);
const choose = (value: string) => {
  chosen.value = value;
};
const set = (value: boolean) => {
  on.value = value;
};
/**
 * For controls whose tap carries no value. `set` serves those that report the new state
 * themselves.
 */
const toggle = () => set(!on.value);
const watermarks = new Map([
  ['none', '不加'],
  ['nickname', '昵称'],
]);

/**
 * Several samples sit at the edges of their range: tile indexes -1, 0 and 99, badge orders 0, 1,
 * 12 and 100, and a swatch with no colour, which falls back to the label '自选颜色'. Chip colours are
 * written both with and without '#'.
 */
export default function Choices() {
  // Spread into all the range controls. Tapping '历史' in one of them calls `choose('past')`, and
  // after the render the others select it too, as does the option tile 'past', which also carries
  // the members' mark.
  const shared = { options, value: chosen.value, onSelect: choose, label: '范围' };
  const watermark = { value: mode.value, labels: watermarks, keyPrefix: 'wm' };
  // Where a sample needs the opposite state, `selected` is written after this spread. The later
  // prop wins, so putting it first would lose it.
  const chip = { selected: on.value, onTap: toggle };
  return (
    <States>
      <SegmentedChoice {...shared} />
      <SegmentedChoice {...shared} fillWidth />
      <SegmentedChoice {...shared} look="compact" />
      <SegmentedChoice {...shared} look="sliding" />
      <WatermarkModeChoice
        {...watermark}
        onSelect={(value) => {
          // Kept apart from `chosen`, because the keys of `watermarks` are not among the range
          // options. The wide sample below has no handler of its own but follows this value.
          mode.value = value;
        }}
      />
      <WatermarkModeChoice {...watermark} fillWidth />
      <ChoiceChipGroup {...shared} keyPrefix="chip" />
      <ChoiceChipGroup options={reasons} value="other" onSelect={nothing} label="举报原因" />
      <ChipWrap>
        {options.map(([value, label]) => (
          <OptionTile
            key={value}
            label={label}
            width={64}
            aspect={1.2}
            isForMembers={value === 'past'}
            isSelected={value === chosen.value}
            testId={`look-${value}`}
            onTap={() => choose(value)}
          />
        ))}
      </ChipWrap>
      <ChipWrap>
        {['#7349D8', '#C2366A', undefined].map((colour) => (
          <ColourSwatch
            key={colour}
            colour={colour}
            label={colour ?? '自选颜色'}
            isSelected={colour === '#C2366A'}
            onTap={nothing}
          />
        ))}
      </ChipWrap>
      <SliderRow label="块大小" min={6} max={80} value={24} onChange={nothing} />
      <RadioOptionTiles {...shared} />
      <RadioOptionTiles options={reasons} value="other" onSelect={nothing} label="举报原因" />
      <ChipWrap>
        <ToggleChip label="外景" {...chip} />
        <ToggleChip label="棚拍" {...chip} selected={!on.value} />
        <ToggleChip label="不可选" selected={false} />
        <ChoicePill label="外景" {...chip} />
        <ChoicePill label="棚拍" {...chip} selected={!on.value} />
        <ChoiceChip label="角色" colour="7349D8" {...chip} />
        <ChoiceChip label="作品" colour="#2F9E77" {...chip} selected={!on.value} />
        <ChoiceChip label="全部" {...chip} />
        <TagChipView name="蔚蓝海岸" colour="EC2C64" />
        <TagChipView name={`${longText} ×`} colour="2E4FB8" onTap={nothing} />
      </ChipWrap>
      <ChipWrap>
        <ToggleSwitch value={on.value} onChange={set} label="公开" />
        <ToggleSwitch value={!on.value} onChange={set} label="公开" />
        <ToggleSwitch value label="公开" />
        <ToggleSwitch value={on.value} onChange={set} size="small" label="公开" />
        <ToggleSwitch value={!on.value} onChange={set} size="small" label="公开" />
        <RoundCheckBox checked={on.value} onChange={set} label="选中" />
        <RoundCheckBox checked={!on.value} onChange={set} label="选中" />
        <RoundCheckBox checked label="选中" />
        <RoundCheckBox checked={on.value} onChange={set} size={18} label="选中" />
      </ChipWrap>
      <SwitchRow label="显示价格" value={on.value} onChange={set} name="price" />
      <SwitchRow label={longText} value={on.value} onChange={set} name="long" />
      <div
        style={{ display: 'grid', gridTemplateColumns: 'repeat(4, 1fr)', gap: '8px', background: '#93a9b8' }}
      >
        {[-1, 0, 99].map((index) => (
          <SelectableImageTile
            key={index}
            index={index}
            label="作品"
            onTap={nothing}
            image={<div style={{ aspectRatio: '3 / 4', background: 'var(--placeholder)' }} />}
          />
        ))}
        <div style={{ position: 'relative', background: '#c5b7a9' }}>
          <WorkTileBadges imageId="1" hasLighting isReviewPending isLiked={on.value} onLike={toggle} />
        </div>
        <ChipWrap>
          {[0, 1, 12, 100].map((order) => (
            <GalleryOrderBadge key={order} order={order} size={24} />
          ))}
        </ChipWrap>
      </div>
    </States>
  );
}
