/*
 * Draws platforms as tappable tiles with an icon and a label, and reports the code of the tapped
 * one. The icon is no picture of its own: a link block is made up from the platform's data and
 * drawn by the tile component for links. The picker keeps no choice itself; the caller has to pass
 * the chosen code back as `value` for the ring to move.
 */
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { type JsonObject, textOrEmpty } from '../../../values/json.ts';
import { CardLinkTile } from '../../blocks/link-tile.tsx';
import { CardBlock } from '../../model/card-block.ts';
import css from './platform-picker.module.css';

interface PlatformIconProps {
  readonly platform: JsonObject;
  readonly size: number;
  readonly selected?: boolean;
}

/** A platform as its link would look on the card. */
export function PlatformIconTile({ platform, size, selected = false }: PlatformIconProps) {
  const { code, label, accent } = platform;
  const config = { platform: code, platform_label: label, accent };
  const link = new CardBlock({ id: 0, type: 'link', config });
  // The selected icon is drawn 4 smaller, such as 40 for a size of 44, because the ring goes
  // around it.
  return (
    <span class={selected ? css.ringed : undefined}>
      <CardLinkTile link={link} size={selected ? size - 4 : size} />
    </span>
  );
}

interface PlatformPickerProps {
  readonly platforms: readonly JsonObject[];
  /** The chosen one's code; empty for none. */
  readonly value: string;
  readonly onSelect: (code: string) => void;
}

export function PlatformPicker({ platforms, value, onSelect }: PlatformPickerProps) {
  return (
    <div class={css.platforms}>
      {platforms.map((platform) => {
        const code = textOrEmpty(platform.code);
        return (
          <Pressable
            key={code}
            class={css.platform!}
            testId={`platform-${code}`}
            isOn={code === value}
            onTap={() => onSelect(code)}
          >
            <PlatformIconTile platform={platform} size={44} selected={code === value} />
            <span class={css.label}>{textOrEmpty(platform.label)}</span>
          </Pressable>
        );
      })}
    </div>
  );
}
