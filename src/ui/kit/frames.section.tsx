/*
 * Shows page frames, headings, cards and load states, partly inline and partly as full pages. The
 * pages need a layer of their own, so `openers` holds a function for each and a button passes it
 * to `pushPage`, whose `close` becomes the page's back action. Saving and refreshing are played
 * with timers, and their results reach the pages through signals at module level. What was typed
 * or counted is therefore still there when a page is opened again.
 */
import { signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { ActionPillButton, ChipWrap, TopIconButton } from '../inputs/buttons.tsx';
import { EditPageFrame, LabeledTextField } from '../inputs/form-rows.tsx';
import { pushPage } from '../layers/layers.tsx';
import { icons } from '../look/icons.tsx';
import { BackToTopOverlay } from '../pages/back-to-top.tsx';
import {
  BadgePill,
  CardBox,
  InfoCard,
  MemberBadge,
  PillTag,
  TitledPanel,
  UnderDevelopmentBadge,
} from '../pages/cards.tsx';
import { buildLoadStateBody, LoadErrorView } from '../pages/load-failures.tsx';
import { FeaturePage, MiniAppPageBody, PageTitleRow, SectionHeading } from '../pages/page-frames.tsx';
import { longText, nothing, States } from './sample.tsx';

export const title = 'Page frames and cards';

const nickname = signal('小白');
const busy = signal(false);
const error = signal('');
const refreshed = signal(0);
/**
 * The promise settles after the count has gone up, so whoever awaits it finds the new number
 * already in the heading's signal.
 */
const refresh = async () => {
  await new Promise((done) => setTimeout(done, 1200));
  refreshed.value++;
};
/**
 * Always ends in a refusal: `busy` holds for 1.2 seconds, then the error text appears in the same
 * step, which shows both states of the edit frame with one tap.
 */
const save = () => {
  busy.value = true;
  setTimeout(() => {
    busy.value = false;
    error.value = '昵称含有不能使用的字';
  }, 1200);
};

function Work({ onBack }: { onBack: () => void }) {
  // One ref for two components: the page body attaches it to its scrolling element, and the
  // overlay around it reads it from there. It is null until the body is mounted. The thirty rows
  // give that element something to scroll.
  const scroller = useRef<HTMLDivElement>(null);
  return (
    <FeaturePage
      title="排单表"
      onBack={onBack}
      actions={<TopIconButton icon={icons.more} filled label="更多" onTap={nothing} />}
    >
      <BackToTopOverlay scroller={scroller} bottomInset={60}>
        <MiniAppPageBody
          onRefresh={refresh}
          scrollerRef={scroller}
          testId="kit-body"
          bottom={<ActionPillButton label="批量处理" fillWidth primary onTap={nothing} />}
        >
          <PageTitleRow title="漫展" trailing={<ActionPillButton compact label="新建" onTap={nothing} />} />
          <SectionHeading title="进行中" note={`刷新 ${refreshed.value} 次`} />
          {Array.from({ length: 30 }, (_, row) => (
            <CardBox key={row} label={`${row + 1}`} onTap={nothing}>
              {row + 1} · 萤火虫漫展
            </CardBox>
          ))}
        </MiniAppPageBody>
      </BackToTopOverlay>
    </FeaturePage>
  );
}

/**
 * Reads `busy` and `error` itself, so the open page renders again when `save` changes them.
 */
function Edit({ onBack }: { onBack: () => void }) {
  return (
    <EditPageFrame title="昵称" onBack={onBack} onSave={save} busy={busy.value} errorText={error.value}>
      <LabeledTextField label="昵称" value={nickname} maxLength={20} autofocus />
    </EditPageFrame>
  );
}

/**
 * The pages are created as elements and not called as functions, so the hook in `Work` and the
 * signal reads in both belong to a component of their own. A key serves as the button's label and
 * test id too, so renaming one changes all of these.
 */
const openers: Record<string, (close: () => void) => ComponentChildren> = {
  'Work page': (close) => <Work onBack={close} />,
  'Edit page': (close) => <Edit onBack={close} />,
};

export default function Frames() {
  // An empty list that is not loading and has an overlong error, to show what the body makes of a
  // failed first load.
  const list = {
    isEmpty: true,
    emptyView: null,
    errorText: longText,
    loading: false,
    content: null,
    onRetry: nothing,
  };
  return (
    <States>
      <ChipWrap>
        {Object.entries(openers).map(([label, open]) => (
          <ActionPillButton key={label} compact label={label} testId={label} onTap={() => pushPage(open)} />
        ))}
      </ChipWrap>
      <PageTitleRow title={longText} trailing={<ActionPillButton compact label="新建" onTap={nothing} />} />
      <SectionHeading title="已结束的漫展" note={longText} />
      <LoadErrorView />
      <LoadErrorView message="网络连接失败，请重试" onRetry={nothing} />
      {buildLoadStateBody(list)}
      <CardBox>
        <ChipWrap>
          <PillTag text="已约" fill="#E7EDFF" colour="#2E4FB8" />
          <PillTag text="取消" fill="#F1F0F4" colour="#5E5868" />
          <BadgePill text="置顶" fill="var(--soft-pink)" colour="var(--soft-pink-text)" />
          <MemberBadge />
          <UnderDevelopmentBadge />
        </ChipWrap>
        {longText}
      </CardBox>
      <TitledPanel title="金色时刻">{longText}</TitledPanel>
      <InfoCard title="还没有作品" body="上传第一张作品" />
    </States>
  );
}
