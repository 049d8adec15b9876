/*
 * Shows the picture's place with buttons to pick, change or clear it, and below it the nearby
 * places as chips. It holds no state: it draws from `item.now`, and taps go to the screen's
 * actions, which change the picture in the queue. The note about automatic filling stands only
 * while there is a place that was set that way.
 */
import { ActionPillButton, ChipWrap, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import type { PlaceSuggestion } from '../upload-draft.ts';
import css from './item-place-section.module.css';
import type { ItemViewProps } from './item-view-props.ts';

/** The place where the picture was taken, with suggestions nearby. */
export function ItemPlaceSection({ screen, item }: ItemViewProps) {
  const { actions } = screen;
  const { place, placeAutoSet, placeSuggestions } = item.now;
  const isEditable = actions.isItemEditable(item);
  // Gives `undefined` in place of the action while the picture is locked, so the buttons remain in
  // view without doing anything.
  const whenEditable = (action: () => void) => (isEditable ? action : undefined);
  // Hides the suggestion that is already the picture's place: with place 7 chosen, the chip for 7
  // goes away. New places have no id to compare and stay. Hidden ones are skipped while drawing,
  // not filtered out beforehand, so the index in a new place's key keeps its value.
  const isOffered = ({ isNew, placeId }: PlaceSuggestion) => isNew || placeId !== place?.placeId;
  return (
    <section>
      <div class={css.row} data-testid="upload-place-row">
        <PathIcon commands={icons.pin} size={20} />
        <span class={css.label}>
          {place ? `拍摄地点：${place.name || '已选地点'}` : '拍摄地点（非必选）'}
        </span>
        {place && (
          <TextLinkButton
            label="清空"
            testId="upload-place-clear"
            onTap={whenEditable(() => actions.clearItemPlace(item))}
          />
        )}
        <TextLinkButton
          label={place ? '更换' : '选择地点'}
          testId="upload-place-pick"
          onTap={whenEditable(() => void actions.pickItemPlace(item))}
        />
      </div>
      {place && placeAutoSet && (
        <p class={css.note} data-testid="upload-place-auto-note">
          已按照片位置自动填入，可改选或清空。
        </p>
      )}
      {placeSuggestions.some(isOffered) && (
        <div data-testid="upload-place-suggestions">
          <p class={css.note}>附近的地点</p>
          <ChipWrap>
            {placeSuggestions.map(
              (one, index) =>
                isOffered(one) && (
                  <ActionPillButton
                    key={one.placeId ?? `new-${index}`}
                    compact
                    label={suggestionLabel(one)}
                    testId={
                      one.isNew ? `upload-place-new-${index}` : `upload-place-suggestion-${one.placeId}`
                    }
                    onTap={whenEditable(() => void actions.choosePlaceSuggestion(item, one))}
                  />
                ),
            )}
          </ChipWrap>
        </div>
      )}
    </section>
  );
}

function suggestionLabel({ name, cityName, isNew, isPending, isOfBatch }: PlaceSuggestion): string {
  if (isNew) return `${name}（新地点）`;
  // An empty city name adds no separator. A place 外滩 in 上海 that awaits approval reads "外滩 ·
  // 上海（审核中）".
  const city = cityName && ` · ${cityName}`;
  return `${name}${city}${isPending ? '（审核中）' : ''}${isOfBatch ? '（同一批照片）' : ''}`;
}
