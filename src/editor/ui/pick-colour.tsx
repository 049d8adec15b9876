/*
 * Opens a sheet with colour swatches and resolves with the tapped colour, exactly as it is written
 * in the list. The swatch itself is painted with the result of `opaqueColour`.
 */
import { ColourSwatch } from '../../ui/inputs/colour-swatch.tsx';
import { SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { opaqueColour } from '../../ui/look/colours.ts';
import css from './pick-colour.module.css';

/**
 * Listed after the service's colours. A `Set` drops a string that occurs twice and keeps its first
 * place, so the keys of the swatches stay unique.
 */
const furtherColours = [
  '#7349D8',
  '#C2366A',
  '#F43F5E',
  '#F59E0B',
  '#84CC16',
  '#06B6D4',
  '#3B82F6',
  '#8B5CF6',
  '#6B7280',
];

/** Offers the service's colours and some more; `undefined` when the user goes back. */
export const pickMarkColor = (colours: readonly string[], current: string): Promise<string | undefined> =>
  showStyledBottomSheet<string>((close) => (
    <>
      <SheetTitle text="自选颜色" />
      <div class={css.colours}>
        {[...new Set([...colours, ...furtherColours])].map((colour) => (
          <ColourSwatch
            key={colour}
            colour={opaqueColour(colour)}
            label={colour}
            isSelected={colour === current}
            isLarge
            testId={`pe-pick-${colour}`}
            onTap={() => close(colour)}
          />
        ))}
      </div>
    </>
  ));
