/*
 * Lets the user narrow the works by region: three scopes are reported at once, while the fourth
 * first opens a search for a city. The region in force comes from the owner, and a new one goes
 * back through `onChoose`; local state holds just the open search and its text. A tapped hit
 * passes through `choose`, which closes the search and then reports the city.
 */
import { useState } from 'preact/hooks';
import type { Region } from '../../account/editors/regions.ts';
import { useAppScope } from '../../app-scope.ts';
import { LiveSearch } from '../../state/live-search.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { ChoiceChipGroup, type Options } from '../../ui/inputs/choices.tsx';
import { AppTextInput, SearchHit } from '../../ui/inputs/text-inputs.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { ContentApi } from '../content-api.ts';
import { anyRegion, type RegionChoice } from './region-choice.ts';
import css from './region-section.module.css';

/**
 * `any` exists only in this list: a region holds the empty scope for it, so it is translated both
 * when shown and when chosen.
 */
const scopes: Options<'any' | 'city' | 'province' | 'custom'> = [
  ['any', '不限'],
  ['city', '同城'],
  ['province', '同省'],
  ['custom', '指定城市'],
];

interface RegionSectionProps {
  readonly region: RegionChoice;
  readonly onChoose: (region: RegionChoice) => void;
}

/** "地区". A city of one's own choice is searched for first: until one is tapped nothing changes. */
export function RegionSection({ region, onChoose }: RegionSectionProps) {
  const [isSearching, setSearching] = useState(false);
  const hasCity = region.scope === 'custom' && region.name !== '';
  // A custom scope without a city's name gives `undefined`, which matches none of the options, so
  // no scope is shown that isn't really set.
  const current = region.scope === 'custom' && !hasCity ? undefined : region.scope || 'any';
  // Closing the search here matters for the other scopes too: left open, it would keep the chip
  // `custom` marked whatever was chosen.
  const choose = (next: RegionChoice) => {
    setSearching(false);
    onChoose(next);
  };
  return (
    <section class={css.section}>
      <h3 class={css.heading}>
        <PathIcon commands={icons.pin} size={17} />
        地区
      </h3>
      <ChoiceChipGroup
        options={scopes}
        value={isSearching ? 'custom' : current}
        onSelect={(scope) => {
          // The other scopes start from `anyRegion`, so nothing of an earlier city travels along:
          // going from 杭州 to `province` reports an empty code and name.
          if (scope === 'custom') setSearching(true);
          else choose({ ...anyRegion, scope: scope === 'any' ? '' : scope });
        }}
        keyPrefix="region"
        label="地区"
      />
      {hasCity && !isSearching && <p class={css.city}>当前：{region.name}</p>}
      {isSearching && <CitySearch onFound={({ code, name }) => choose({ scope: 'custom', code, name })} />}
    </section>
  );
}

/**
 * Mounted only while searching, so closing the search drops the typed text and the next one starts
 * with an empty field.
 */
function CitySearch({ onFound }: { onFound: (city: Region) => void }) {
  const app = useAppScope();
  const search = useScreenState(
    () =>
      new LiveSearch({
        find: (text, signal) => new ContentApi(app.api).fetchRegions(text, signal),
        recover: (error) => app.handleApiErrorWithRecovery(error),
      }),
  );
  useChangeUnderFinger(search.found.value);
  const [text, setText] = useState('');
  const failure = search.failure.value;
  return (
    <div class={css.search}>
      <AppTextInput
        value={text}
        onInput={(next) => {
          // The text goes to two places: the state keeps the field showing it, and the search must
          // know it because a retry calls `search` without passing any.
          setText(next);
          search.type(next);
        }}
        enterKey="search"
        autocomplete="off"
        label="搜索城市"
        hint="搜索城市，如：杭州、hz"
        testId="region-search"
      />
      {failure && <LoadErrorView message={failure} onRetry={() => void search.search()} />}
      {search.found.value?.map((city) => (
        <SearchHit
          key={city.code}
          label={[city.name, city.parentName].filter(Boolean).join('  ')}
          onTap={() => onFound(city)}
          testId={`region-hit-${city.code}`}
        />
      ))}
    </div>
  );
}
