/*
 * Draws the page on which a user edits a subscription to photo alerts: the cities with a search
 * field, the radius around them and the types by group. One `SubscriptionEditorState` holds the
 * choices, and the components read its signals while they render and send taps back to its
 * methods, so no component keeps a copy. The editor appears once the options have loaded; before
 * that the load view stands in its place. While a save or a cancellation runs, `busy` takes the
 * handlers from chips, pills and search results and disables the text field.
 */
import type { ComponentChildren } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { mayReplaceInput } from '../../state/form-state.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';
import { ErrorSlot, NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import news from './news-parts.module.css';
import { PhotoNewsButton, PhotoNewsChips, PhotoNewsPage } from './news-parts.tsx';
import type { AlertCity, AlertOptions } from './photo-alert.ts';
import css from './subscription-editor-page.module.css';
import { SubscriptionEditorState } from './subscription-editor-state.ts';

/**
 * The result of `pushPage` is dropped, so a caller doesn't learn when the page closes.
 */
export const openSubscriptionEditor = (): void =>
  void pushPage((close) => <SubscriptionEditorPage onClose={close} />);

/** Chooses the cities and the types of alerts that the user wants to hear of. */
export function SubscriptionEditorPage({ onClose }: { onClose: () => void }) {
  const app = useAppScope();
  const state = useFollowingState(() => new SubscriptionEditorState(app));
  // The state sets its options after its choices, so once they are here the editor has loaded
  // choices to show, not the empty ones it starts with.
  const options = state.options.value;
  const problem = state.loadError.value;
  // `options` decides which view is shown, not the error. Nothing sets the options back to
  // `undefined`, so a later load that fails leaves the editor and its unsaved choices on the
  // screen.
  return (
    <PhotoNewsPage
      testId="photo-alert-subscriptions"
      onClose={onClose}
      mayLeave={() => mayReplaceInput(state)}
    >
      {options && <Editor state={state} options={options} />}
      {!options && (
        <div data-testid={problem && 'pa-error'}>
          <LoadErrorView message={problem} onRetry={() => void state.load()} />
        </div>
      )}
    </PhotoNewsPage>
  );
}

/**
 * `options` is handed down beside the state because the page has already ruled out `undefined`;
 * the parts below need no check of their own.
 */
interface EditorProps {
  readonly state: SubscriptionEditorState;
  readonly options: AlertOptions;
}

/**
 * Reads the signals in its body, so it renders again when a choice or `busy` changes. The hint
 * counts the chosen cities: 2 of at most 5 reads "2 / 5". The radius chips keep the order of
 * `radiusChoices`, and 0 gets words of its own: 0 and 50 become "只看所选城市" and "周边 50 公里".
 */
function Editor({ state, options }: EditorProps) {
  const isSaving = state.busy.value;
  const choices = state.choices.value;
  return (
    <>
      {options.subscriptionNotice && <NoticeBanner message={options.subscriptionNotice} />}
      <Section title="城市" hint={`${choices.cities.length} / ${options.maxCities}`}>
        <Cities state={state} />
      </Section>
      <Section title="周边范围">
        <PhotoNewsChips
          options={
            new Map(options.radiusChoices.map((km) => [km, km === 0 ? '只看所选城市' : `周边 ${km} 公里`]))
          }
          value={choices.radiusKm}
          onSelect={isSaving ? undefined : (km) => state.chooseRadius(km)}
          keyPrefix="pa-radius"
          label="周边范围"
        />
        <NoticeBanner message="“周边”按城市中心之间的距离估算。" />
      </Section>
      <Section title="类型">
        <NoticeBanner message="不选 = 全部类型。" />
        <Types state={state} options={options} />
      </Section>
      <ErrorSlot message={state.errorText.value} busy={isSaving} testId="pa-error" />
      <div class={css.buttons}>
        <PhotoNewsButton label="保存订阅" busy={isSaving} testId="pa-save" onTap={() => void state.save()} />
        <PhotoNewsButton
          label="取消订阅"
          outlined
          busy={isSaving}
          testId="pa-clear"
          onTap={() => void state.cancelSubscription()}
        />
        <span class={css.saved} role="status" data-testid={state.savedText.value && 'pa-saved'}>
          {state.savedText.value}
        </span>
      </div>
    </>
  );
}

interface SectionProps {
  readonly title: string;
  readonly hint?: string;
  readonly children: ComponentChildren;
}

/**
 * Without a hint the span is left out altogether, so the title stands alone in the head.
 */
const Section = ({ title, hint, children }: SectionProps) => (
  <CardBox>
    <div class={css.section}>
      <div class={css.head}>
        <h3 class={css.title}>{title}</h3>
        {hint && <span class={css.hint}>{hint}</span>}
      </div>
      {children}
    </div>
  </CardBox>
);

/**
 * Shows the chosen cities, the search field and what the search found. A tap on a result goes to
 * `addCity`, which decides whether the city is taken and empties the field if it is.
 */
function Cities({ state }: { state: SubscriptionEditorState }) {
  const isSaving = state.busy.value;
  const { cities } = state.choices.value;
  // `undefined` means that there is no result to show, an empty list that the search found no such
  // city; just the latter brings the line "没有找到这个城市". A failure hides both, since it says nothing
  // about whether the city exists.
  const found = state.search.found.value;
  const failure = state.search.failure.value;
  return (
    <>
      {cities.length > 0 && (
        <ul class={news.chips}>
          {cities.map((city) => (
            <CityPill
              key={city.code}
              city={city}
              onRemove={isSaving ? undefined : () => state.removeCity(city.code)}
            />
          ))}
        </ul>
      )}
      <AppTextInput
        value={state.cityName}
        onInput={(name) => state.searchCity(name)}
        disabled={isSaving}
        enterKey="search"
        autocomplete="off"
        label="城市"
        hint="搜城市名或拼音首字母"
        testId="pa-city-q"
      />
      {failure && <LoadErrorView message={failure} onRetry={() => void state.search.search()} />}
      {!failure && found && (
        <div class={css.found}>
          {found.length === 0 && <p class={css.none}>没有找到这个城市</p>}
          {found.map((city) => (
            <Pressable
              key={city.code}
              class={css.result!}
              testId={`pa-result-${city.code}`}
              onTap={isSaving ? undefined : () => state.addCity(city)}
            >
              <span>{city.name}</span>
              <span class={css.province}>{city.province}</span>
            </Pressable>
          ))}
        </div>
      )}
    </>
  );
}

/**
 * The button holds only an icon, so its label names the city too: "移除杭州" for 杭州. `onRemove` must
 * be passed even when it is `undefined`, which is how a running save takes the tap away.
 */
const CityPill = ({ city, onRemove }: { city: AlertCity; onRemove: (() => void) | undefined }) => (
  <li class={css.city} data-testid={`pa-city-${city.code}`}>
    {city.name}
    <Pressable
      class={css.remove!}
      label={`移除${city.name}`}
      testId={`pa-city-remove-${city.code}`}
      onTap={onRemove}
    >
      <PathIcon commands={icons.close} size={14} strokeWidth={2.5} />
    </Pressable>
  </li>
);

/**
 * A chip is lit when its code is in the chosen set. An empty set stands for all types, so a
 * subscription to everything shows no lit chip at all.
 */
function Types({ state, options }: EditorProps) {
  const { types } = state.choices.value;
  const isSaving = state.busy.value;
  return options.groups.map((group) => (
    <div key={group.code} class={css.group}>
      <h4 class={css.groupName}>{group.name}</h4>
      <div class={news.chips}>
        {group.types.map(({ code, name }) => (
          <Pressable
            key={code}
            class={news.chip!}
            isOn={types.has(code)}
            testId={`pa-type-${code}`}
            onTap={isSaving ? undefined : () => state.toggleType(code)}
          >
            {name}
          </Pressable>
        ))}
      </div>
    </div>
  ));
}
