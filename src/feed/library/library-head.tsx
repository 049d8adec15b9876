/*
 * Draws the head of the private library from the signals of the library and of the selection.
 * Before the first load has succeeded, and while the library is locked, the title stands alone.
 * Otherwise the usage is shown, and the expiry notice, the upload button and the sort row depend
 * on the status and on whether there are works. Taps go back to the two state objects, whose
 * signals then change what is drawn.
 */
import { useAppScope } from '../../app-scope.ts';
import { formatDueDate } from '../../billing/due-date.ts';
import { ActionPillButton, Pressable } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import css from './library-head.module.css';
import { MemberButton } from './library-message.tsx';
import type { LibrarySelection } from './library-selection.ts';
import type { LibraryState } from './library-state.ts';
import type { LibraryStatus } from './library-status.ts';

/**
 * The first of each pair is handed to `state.load`, the second is the label.
 */
const sorts = [
  ['newest', '从新到旧'],
  ['oldest', '从旧到新'],
] as const;

interface LibraryHeadProps {
  readonly state: LibraryState;
  readonly selection: LibrarySelection;
}

/** The part above the works: how full the library is, when it expires, and the order of the works. */
export function LibraryHead({ state, selection }: LibraryHeadProps) {
  // A lock doesn't clear the last status in LibraryState, so without this check a former member
  // would still see the old usage.
  const status = state.isLocked.value ? undefined : state.status.value;
  // False for an empty library as well as for one that hasn't loaded.
  const hasWorks = !!state.works.value?.length;
  return (
    <div class={css.head}>
      <div class={css.titleRow}>
        <h1 class={css.title} id={usePageTitleId()}>
          私人图库
        </h1>
        {status?.canUpload && !status.isExpired && hasWorks && <UploadButton state={state} />}
      </div>
      {status && <Usage status={status} />}
      {status?.isExpired && <ExpiryNotice status={status} />}
      {status && hasWorks && <SortRow state={state} selection={selection} />}
    </div>
  );
}

/**
 * Goes through `openUpload` rather than straight to the route, because that also notes that the
 * library may have grown, so that `catchUp` loads it again.
 */
function UploadButton({ state }: { state: LibraryState }) {
  return (
    <Pressable
      class={css.upload!}
      label="上传图片至私人图库"
      testId="library-upload-top"
      onTap={() => state.openUpload()}
    >
      <PathIcon commands={icons.arrowUp} size={18} />
      上传
    </Pressable>
  );
}

/**
 * `readLibraryStatus` has already held `percent` between 0 and 100, so it can serve as a width as
 * it is. Only the spoken value is rounded: 42.6 is read out as 43 while the bar is 42.6% wide.
 */
function Usage({ status: { usedText, limitText, percent, count } }: { status: LibraryStatus }) {
  return (
    <div class={css.usage} data-testid="library-usage">
      <span>
        <b class={css.used}>{usedText} GB</b>
        <span class={css.limit}> / {limitText} GB</span>
      </span>
      <span
        class={css.track}
        role="progressbar"
        aria-label="已用容量"
        aria-valuenow={Math.round(percent)}
        data-testid="library-progress"
      >
        <span class={css.fill} style={{ width: `${percent}%` }} />
      </span>
      {count > 0 && <span class={css.count}>{count} 张</span>}
    </div>
  );
}

function ExpiryNotice({ status }: { status: LibraryStatus }) {
  const { clock } = useAppScope().deps;
  return (
    <div class={css.expired} data-testid="library-expired">
      <p class={css.expiredText}>
        会员已到期，私人图库将于 <b>{formatDueDate(status.purgeDueAt, clock.now())}</b> 删除
      </p>
      <MemberButton label="续费" testId="library-renew" />
    </div>
  );
}

/**
 * A new order keeps the picks, whereas leaving the selection mode forgets them. Both controls lose
 * their handlers while a deletion or release runs, so neither the list nor the picks can be
 * changed from here in the meantime.
 */
function SortRow({ state, selection }: LibraryHeadProps) {
  const isBusy = selection.busy.value;
  return (
    <div class={css.sortRow}>
      <ChoiceChipGroup
        options={sorts}
        value={state.sort.value}
        onSelect={isBusy ? undefined : (sort) => void state.load(sort)}
        keyPrefix="library-sort"
        label="排序"
      />
      <span class={css.manage}>
        <ActionPillButton
          label={selection.selectedIds.value ? '完成' : '管理'}
          compact
          testId="library-manage"
          onTap={isBusy ? undefined : () => selection.toggleManaging()}
        />
      </span>
    </div>
  );
}
