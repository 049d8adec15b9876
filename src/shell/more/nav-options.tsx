/*
 * Shows a bottom sheet with groups of options and hands the tapped one back as a promise. The
 * caller describes the options as plain data, and each becomes a row whose tap closes the sheet
 * with the option's value. Nothing is saved here: what a value means is up to the caller.
 */
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { type IconCommands, PathIcon } from '../../ui/look/icons.tsx';
import css from './nav-options.module.css';

export interface NavOption {
  /**
   * The promise resolves with this. It is also the row's key and part of its test id, so it has to
   * be unique within the sheet.
   */
  readonly value: string;
  readonly label: string;
  readonly detail?: string;
  readonly icon?: IconCommands;
  /**
   * Marks the row but doesn't disable it: tapping the current option still closes the sheet with
   * its value. Left undefined, the row has no pressed state at all.
   */
  readonly isCurrent?: boolean;
  readonly badge?: string;
}

export interface NavOptionGroup {
  /**
   * Also the key of the section, with '' standing in for a missing one, so one sheet should have
   * at most one group without a caption.
   */
  readonly caption?: string;
  readonly options: readonly NavOption[];
}

/** Asks for one of several; `undefined` when the sheet is dismissed. */
export function showNavOptionsSheet(
  title: string,
  groups: readonly NavOptionGroup[],
): Promise<string | undefined> {
  return showStyledBottomSheet<string>((close) => (
    <>
      <Title text={title} />
      <div class={css.options} data-testid="nav-options">
        {groups.map(({ caption, options }) => (
          <section key={caption ?? ''} aria-label={caption}>
            {caption && <h3 class={css.caption}>{caption}</h3>}
            {options.map((option) => (
              <NavOptionRow key={option.value} option={option} onTap={() => close(option.value)} />
            ))}
          </section>
        ))}
      </div>
    </>
  ));
}

/**
 * A component of its own because useLayerTitleId is a hook: it has to run while the sheet's
 * content is drawn, not in showNavOptionsSheet, which is called from event handlers.
 */
function Title({ text }: { text: string }) {
  return (
    <h2 class={css.title} id={useLayerTitleId()}>
      {text}
    </h2>
  );
}

function NavOptionRow({ option, onTap }: { option: NavOption; onTap: () => void }) {
  const { value, label, detail, icon, isCurrent, badge } = option;
  return (
    <button
      type="button"
      class={`${css.row} ${isCurrent ? css.current : ''}`}
      aria-pressed={isCurrent}
      data-testid={`nav-opt-${value}`}
      onClick={onTap}
    >
      {icon && (
        <span class={css.icon}>
          <PathIcon commands={icon} size={20} />
        </span>
      )}
      <span class={css.texts}>
        <span class={css.label}>{label}</span>
        {detail && <span class={css.detail}>{detail}</span>}
      </span>
      {badge && <span class={css.badge}>{badge}</span>}
    </button>
  );
}
