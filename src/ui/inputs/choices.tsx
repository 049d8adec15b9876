import type { ComponentChildren, TargetedKeyboardEvent } from 'preact';
import { darkenColour, parseHexColorOrInk } from '../look/colours.ts';
import css from './choices.module.css';
import { useGroupName } from './field-name.ts';

/** Values with their labels, in order: a Map or a list of pairs. No value may be there twice: it tells choices apart. */
export type Options<T> = Iterable<readonly [T, string]>;

interface ChoiceProps<T extends string | number> {
  readonly options: Options<T>;
  readonly value: T | undefined;
  /** Called at each tap, also on the current choice. Without it nothing can be chosen. */
  readonly onSelect?: (value: T) => void;
  /** The test id of each choice is this, "-" and its value. */
  readonly keyPrefix?: string;
  /** For screen readers, when there is no label above the group. */
  readonly label?: string;
}

/**
 * `dark`: page modes, the current one dark. `raised`: the current one a white card. `compact`: the same
 * in the card editor's size. `sliding`: a white thumb that slides to the current one.
 */
export type SegmentedLook = 'dark' | 'raised' | 'compact' | 'sliding';

interface SegmentedProps<T extends string | number> extends ChoiceProps<T> {
  readonly look?: SegmentedLook;
  /** The segments share the whole width. `compact` and `sliding` always do. */
  readonly fillWidth?: boolean;
}

/** One of a few, side by side in a track. */
export function SegmentedChoice<T extends string | number>(props: SegmentedProps<T>) {
  const { look = 'dark', keyPrefix = 'mtab' } = props;
  const options = [...props.options];
  const fills = props.fillWidth || look === 'compact' || look === 'sliding';
  const current = options.findIndex(([value]) => value === props.value);
  const thumb = { width: `${100 / options.length}%`, translate: `${Math.max(0, current) * 100}% 0` };
  return (
    <ChoiceGroup
      {...props}
      keyPrefix={keyPrefix}
      class={`${css.track} ${css[look]} ${fills ? css.fills : ''}`}
      choiceClass={css.segment}
    >
      {look === 'sliding' && <span class={css.thumb} style={thumb} />}
    </ChoiceGroup>
  );
}

const watermarkModes = ['none', 'nickname', 'id'] as const;

interface WatermarkProps {
  readonly value: string;
  /** Names the three modes; one without a name shows as it is. */
  readonly labels: ReadonlyMap<string, string>;
  readonly onSelect?: (mode: string) => void;
  readonly keyPrefix: string;
  readonly fillWidth?: boolean;
}

export function WatermarkModeChoice({ labels, ...props }: WatermarkProps) {
  const options = watermarkModes.map((mode) => [mode as string, labels.get(mode) ?? mode] as const);
  return <SegmentedChoice {...props} options={options} look="raised" label="水印" />;
}

/** One of some, as chips that wrap. */
export function ChoiceChipGroup<T extends string | number>(props: ChoiceProps<T>) {
  return <ChoiceGroup {...props} class={css.chips} choiceClass={css.chip} />;
}

/** One of some, as radio circles with their labels. */
export function RadioOptionTiles<T extends string | number>(props: ChoiceProps<T>) {
  return <ChoiceGroup {...props} class={css.radios} choiceClass={css.radio} />;
}

interface ChoiceGroupProps<T extends string | number> extends ChoiceProps<T> {
  readonly class: string | undefined;
  readonly choiceClass: string | undefined;
  /** A choice opens something else at once, such as another tab: so the arrow keys only move the focus. */
  readonly leadsOn?: boolean;
  /** Drawn behind the choices. */
  readonly children?: ComponentChildren;
  /** CSS variables for `choiceClass`, such as the choice's own colour. */
  readonly styleOf?: (value: T) => Record<string, string>;
  /** Shown after the label. */
  readonly noteOf?: (value: T) => ComponentChildren;
  /** Draws the whole choice, in place of its label. */
  readonly contentOf?: (value: T) => ComponentChildren;
  /** Whether a choice is disabled. */
  readonly isOff?: (value: T) => boolean;
}

/** The base of all groups of choices, for those with a look of their own. */
export function ChoiceGroup<T extends string | number>(props: ChoiceGroupProps<T>) {
  const { value, onSelect, keyPrefix, leadsOn } = props;
  const name = useGroupName(props.label);
  const options = [...props.options];
  const isOff = (option: T) => !onSelect || props.isOff?.(option) === true;
  const reachable = options.some(([option]) => option === value)
    ? value
    : (options.find(([option]) => !isOff(option)) ?? options[0])?.[0];
  return (
    <div
      class={props.class}
      role="radiogroup"
      {...name}
      onKeyDown={(event) => goToNeighbour(event, !leadsOn)}
    >
      {props.children}
      {options.map(([option, label]) => (
        // biome-ignore lint/a11y/useSemanticElements: a tap on the current choice is reported too.
        <button
          key={option}
          type="button"
          role="radio"
          class={props.choiceClass}
          style={props.styleOf?.(option)}
          aria-checked={option === value}
          aria-disabled={isOff(option)}
          tabIndex={option === reachable ? 0 : -1}
          data-testid={keyPrefix && `${keyPrefix}-${option}`}
          onClick={() => isOff(option) || onSelect?.(option)}
        >
          {props.contentOf?.(option) ?? <span class={css.label}>{label}</span>}
          {props.noteOf?.(option)}
        </button>
      ))}
    </div>
  );
}

const steps: Record<string, number> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/** The arrow keys choose the neighbour, as in every group of exclusive choices. */
function goToNeighbour(event: TargetedKeyboardEvent<HTMLElement>, chooses: boolean): void {
  const step = steps[event.key];
  const choices = [
    ...event.currentTarget.querySelectorAll<HTMLElement>('[role=radio]:not([aria-disabled=true])'),
  ];
  const from = choices.indexOf(document.activeElement as HTMLElement);
  if (!step || from < 0) return;
  event.preventDefault();
  const next = choices[(from + step + choices.length) % choices.length]!;
  next.focus();
  if (chooses) next.click();
}

interface ChipProps {
  readonly label: string;
  readonly selected: boolean;
  readonly onTap?: () => void;
  readonly testId?: string;
}

/** A small chip that is on or off. */
export function ToggleChip(props: ChipProps) {
  return <PressedChip {...props} class={css.toggle} />;
}

/** The same, larger, for one among several. */
export function ChoicePill(props: ChipProps) {
  return <PressedChip {...props} class={css.pill} />;
}

/** An on/off chip in a tag's colour (six hex digits); without a colour it is plain text on grey. */
export function ChoiceChip({ colour, ...props }: ChipProps & { readonly colour?: string }) {
  if (colour === undefined) return <PressedChip {...props} class={css.plain} />;
  return <PressedChip {...props} class={css.coloured} style={tagColours(colour)} />;
}

function PressedChip(props: ChipProps & { class: string | undefined; style?: Record<string, string> }) {
  return (
    <button
      type="button"
      class={props.class}
      style={props.style}
      aria-pressed={props.selected}
      disabled={!props.onTap}
      data-testid={props.testId}
      onClick={props.onTap}
    >
      <span class={css.label}>{props.label}</span>
    </button>
  );
}

function tagColours(text: string) {
  const colour = parseHexColorOrInk(text);
  return { '--tag': colour, '--dark': darkenColour(colour) };
}

interface TagChipProps {
  readonly name: string;
  /** Six hex digits; anything else is ink. */
  readonly colour: string;
  readonly onTap?: () => void;
  /** For screen readers: what a tap does. */
  readonly label?: string;
  readonly testId?: string;
}

/** A tag's name, outlined in its colour; a button when a tap does something. */
export function TagChipView({ name, colour, onTap, label: heard, testId }: TagChipProps) {
  const common = {
    class: css.coloured,
    style: tagColours(colour),
    'data-testid': testId,
  };
  const label = <span class={css.label}>{name}</span>;
  if (!onTap) return <span {...common}>{label}</span>;
  return (
    <button type="button" {...common} aria-label={heard} onClick={onTap}>
      {label}
    </button>
  );
}
