/*
 * Draws the editor for the user's cities: the chosen list, a search with a way to pick by
 * province, the switch for showing the cities, and the edits left. RegionEditorPage supplies
 * RegionEditorState with the service calls and the option page. RegionRow and RegionSearch receive
 * that state and change the draft through its methods, and all three render from its signals.
 */
import { useEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { ContentApi } from '../../feed/content-api.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { OutlinedButton, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { EditPageFrame } from '../../ui/inputs/form-rows.tsx';
import { ToggleSwitch } from '../../ui/inputs/switches.tsx';
import { SearchTextInput } from '../../ui/inputs/text-inputs.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { SettingsRow } from '../../ui/pages/settings-rows.tsx';
import { SettingsApi } from '../settings/settings-api.ts';
import editors from './editors.module.css';
import { pickOptionPage } from './pick-option-page.tsx';
import css from './region-editor-page.module.css';
import { RegionEditorState } from './region-editor-state.ts';
import { type Region, type RegionSettings, regionName } from './regions.ts';

interface RegionEditorProps {
  readonly settings: RegionSettings;
  /**
   * Gets the whole list in its order, not just what changed.
   */
  readonly save: (regions: readonly Region[], isPublic: boolean) => Promise<void>;
  readonly onClose: () => void;
}

export function RegionEditorPage({ settings, save, onClose }: RegionEditorProps) {
  const app = useAppScope();
  // RegionEditorState imports SettingsApi only as a type; the instance and the function that opens
  // option pages come from here.
  const state = useScreenState(() => {
    const api = new SettingsApi(app.api);
    return new RegionEditorState(app, {
      api,
      // Serves the search field, and also the lookup of text still typed there when the user
      // saves.
      findRegions: (text, signal) => new ContentApi(app.api).fetchRegions(text, signal),
      settings,
      save,
      onDone: onClose,
      pickOption: pickOptionPage,
    });
  });
  const isBusy = state.busy.value;
  // With max 3 and three cities chosen, the search goes away until one is removed. With max 0 it
  // stays, and the line that names the limit is left out.
  const { max } = settings;
  // Changes the draft alone; the value goes out together with the cities in save().
  const setPublic = (isPublic: boolean) => {
    state.isPublic.value = isPublic;
  };
  // Unlike the handle editor, this one passes onSave even for an unchanged draft: save() also
  // looks at text left in the search field.
  return (
    <EditPageFrame
      title="活动城市"
      onBack={onClose}
      onSave={() => void state.save()}
      busy={isBusy}
      errorText={state.errorText.value}
      testId="edit-regions"
    >
      <div class={editors.stack}>
        <p class={editors.paragraph}>
          填写后，别人按同城 / 同省 / 指定城市筛选时可以找到你的作品和卡片。不想被找到可以不填。
        </p>
        {state.regions.value.length > 0 && (
          <ul class={css.regions}>
            {state.regions.value.map((region) => (
              <RegionRow key={region.code} region={region} state={state} />
            ))}
          </ul>
        )}
        {!state.isAtMax.value && <RegionSearch state={state} />}
        {max > 0 && <InlineMessageBox neutral message={`最多添加 ${max} 个城市，第一个是主要活动城市。`} />}
        <div class={css.public}>
          <SettingsRow
            title="在主页和卡片上显示活动城市"
            noDivider
            trailing={
              <ToggleSwitch
                value={state.isPublic.value}
                onChange={isBusy ? undefined : setPublic}
                testId="region-public"
              />
            }
          />
        </div>
        <InlineMessageBox neutral message="关闭显示后，主页和卡片上不显示城市，但仍参与地区筛选。" />
        <InlineMessageBox neutral message={state.editsText} testId="region-edits" />
      </div>
    </EditPageFrame>
  );
}

/**
 * One chosen city with its buttons. Regions are compared by object identity here and in move() and
 * removeRegion(), so `region` must be an element of state.regions, not a copy with the same code.
 */
function RegionRow({ region, state }: { region: Region; state: RegionEditorState }) {
  const regions = state.regions.value;
  const isBusy = state.busy.value;
  const isFirst = regions[0] === region;
  // Gives no handler while busy or at the end of the list. In [A, B, C], A cannot go up and C
  // cannot go down; a single city can do neither.
  const mover = (delta: number, isEnd: boolean) =>
    isBusy || isEnd ? undefined : () => state.move(region, delta);
  return (
    <li class={css.region} data-testid={`region-${region.code}`}>
      <p class={css.name}>
        <b>{regionName(region)}</b>
        {region.parentName && <span class={css.parent}>{region.parentName}</span>}
        {isFirst && <span class={css.main}>主要</span>}
      </p>
      <TopIconButton icon={icons.chevronUp} label="上移" onTap={mover(-1, isFirst)} />
      <TopIconButton icon={icons.chevronDown} label="下移" onTap={mover(1, regions.at(-1) === region)} />
      <TopIconButton
        icon={icons.close}
        label="删除"
        testId={`region-del-${region.code}`}
        onTap={isBusy ? undefined : () => state.removeRegion(region)}
      />
    </li>
  );
}

/**
 * The search field, its results and the way by province. The page renders it only below the
 * maximum, so adding the last allowed city takes it off the page.
 */
function RegionSearch({ state }: { state: RegionEditorState }) {
  // Undefined before an answer, an empty list for an answer without a match. The "没有找到" line needs
  // the empty list and no failure.
  const results = state.results.value;
  const failure = state.search.failure.value;
  const isBusy = state.busy.value;
  const box = useRef<HTMLDivElement>(null);
  // A boolean as the effect's dependency makes the page scroll when results appear, not again for
  // each new answer while the user types on.
  const hasResults = results !== undefined;
  // The on-screen keyboard covers what is below the field, so the results are scrolled up.
  useEffect(() => {
    // The div is rendered unconditionally, so the ref is set when the effect runs.
    if (hasResults) box.current!.scrollIntoView({ block: 'start', behavior: 'smooth' });
  }, [hasResults]);
  return (
    <div ref={box} class={css.search}>
      <SearchTextInput
        value={state.query}
        onInput={(text) => state.onSearchChanged(text)}
        label="搜索城市"
        hint="搜索城市，例如 杭州 或 hz"
        maxLength={20}
        disabled={isBusy}
        testId="region-search"
      />
      {results?.map((region) => (
        <button
          key={region.code}
          type="button"
          class={css.result}
          data-testid={`region-result-${region.code}`}
          onClick={() => state.addRegion(region)}
        >
          {region.name}
          {region.parentName && <span class={css.parent}>{region.parentName}</span>}
        </button>
      ))}
      {failure && <LoadErrorView message={failure} onRetry={() => void state.search.search()} />}
      {!failure && results?.length === 0 && <p class={css.nothing}>没有找到，换个关键字或按省份选择。</p>}
      <OutlinedButton
        label="按省份选择"
        busy={state.isPicking.value}
        testId="region-by-province"
        onTap={isBusy ? undefined : () => void state.pickByProvince()}
      />
    </div>
  );
}
