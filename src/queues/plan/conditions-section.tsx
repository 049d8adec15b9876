/*
 * Draws the weather, sun, light and advice for a plan's day from the signals of the editor state.
 * A reply goes to `Facts` and `Advice`; without one, `NoConditions` tells loading from failure by
 * the error text. What the service left out arrives as `undefined` or as an empty text and drops
 * out piece by piece, so a thin reply gives fewer cards and lines. Polishing has a state of its
 * own, and its texts appear below the advice instead of replacing it.
 */
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { CardBox, PillTag } from '../../ui/pages/cards.tsx';
import { LoadErrorView, useRetries } from '../../ui/pages/load-failures.tsx';
import { SectionHeading } from '../../ui/pages/page-frames.tsx';
import type { Conditions, Sun, Weather } from './conditions.ts';
import css from './conditions-section.module.css';
import type { ConditionsState } from './conditions-state.ts';
import {
  kelvinRange,
  kelvinText,
  sunPositionText,
  sunTimes,
  temperatureText,
  weatherDetails,
} from './conditions-texts.ts';
import type { PolishState } from './polish-state.ts';
import type { ShootPlanEditorState } from './shoot-plan-editor-state.ts';

/** Weather, sun and light on the day of the shoot, and advice for it. */
export function ConditionsSection({ state }: { state: ShootPlanEditorState }) {
  const { conditions, polish } = state;
  // Becomes `undefined` again as soon as the day or place in the form changes, so the cards of the
  // old day make way for the loading view.
  const reply = conditions.conditions.value;
  // Empty until the plan has loaded, which `Advice` takes as a reason to offer no polishing.
  const planId = state.reply.value?.id ?? '';
  return (
    <>
      <SectionHeading title="拍摄条件" />
      <ArrivingContent>
        {reply ? (
          <div class={css.cards}>
            <Facts conditions={reply} />
            <Advice conditions={reply} polish={polish} planId={planId} />
          </div>
        ) : (
          <NoConditions state={conditions} />
        )}
      </ArrivingContent>
    </>
  );
}

/**
 * An empty `loadError` means that the reply is still on its way; `LoadErrorView` then gets no
 * message.
 */
function NoConditions({ state }: { state: ConditionsState }) {
  const message = state.loadError.value;
  return message ? <Failed message={message} onRetry={() => void state.load()} /> : <LoadErrorView />;
}

/**
 * A component of its own because of the hook: `useRetries` is active only while the failure is on
 * display, and it shares its handler with the button.
 */
function Failed({ message, onRetry }: { message: string; onRetry: () => void }) {
  const box = useRef<HTMLDivElement>(null);
  useRetries(box, onRetry);
  return (
    <div ref={box} class={css.failed}>
      <NoticeBanner message={message} />
      <ActionPillButton label="重试" compact testId="sp-cond-retry" onTap={onRetry} />
    </div>
  );
}

/**
 * The weather is read even from a reply without it, so `isShown` decides about its card; the
 * others depend on whether their part is there. Notes serve as their own keys and must be unique,
 * hence the `Set`: of two equal notes and a third, two banners remain.
 */
function Facts({ conditions: { weather, sun, hours, light, studioTip, notes } }: { conditions: Conditions }) {
  return (
    <>
      {weather.isShown && <WeatherCard weather={weather} />}
      {sun && <SunCard sun={sun} hours={hours} />}
      {light && (
        <Card title="色温估算" testId="sp-cond-light">
          <Headline text={kelvinText(light)} />
          <Line text={kelvinRange(light)} />
          <Line text={light.note} />
        </Card>
      )}
      {studioTip && (
        <Card title="棚拍" testId="sp-cond-studio">
          <Line text={studioTip} />
        </Card>
      )}
      {[...new Set(notes)].map((note) => (
        <NoticeBanner key={note} message={note} />
      ))}
    </>
  );
}

/**
 * Without a forecast the card stays and says why, in the service's words if it sent some. The
 * headline joins only what is known: `晴` with 2 to 9 degrees gives `晴 2–9°C`, and `晴` alone leaves
 * no space behind.
 */
function WeatherCard({ weather }: { weather: Weather }) {
  const { forecast, isTrend } = weather;
  return (
    <Card title="天气" testId="sp-cond-weather">
      {forecast ? (
        <>
          {isTrend && (
            <PillTag
              text={weather.trendLabel || '趋势，仅供参考'}
              fill="var(--amber-fill)"
              colour="var(--amber-text)"
            />
          )}
          <Headline text={[forecast.text, temperatureText(forecast)].filter(Boolean).join(' ')} />
          <Line text={weatherDetails(forecast)} />
          <Line text={forecast.isHourly ? '逐小时预报' : '逐日预报（白天）'} />
          {isTrend && <Note text={weather.trendNote} />}
        </>
      ) : (
        <NoticeBanner message={weather.message || '暂时查不到天气。'} />
      )}
      <p class={css.source}>天气数据：{weather.source || '和风天气'}</p>
    </Card>
  );
}

/**
 * `sun` itself holds the position at the start of the shoot and `sun.end` the one at its end. A
 * start at `15:00` with direction `西南`, azimuth 235.6 and altitude 20 gives `15:00 西南 · 方位 236° ·
 * 高度 20°`; an unknown hour is replaced by a word.
 */
function SunCard({ sun, hours }: { sun: Sun; hours: Conditions['hours'] }) {
  const { blueHour } = sun;
  return (
    <Card title="太阳方向" testId="sp-cond-sun">
      <Headline text={sun.headline || `太阳在${sun.direction}`} />
      <Line text={`${hours.start || '开始'} ${sunPositionText(sun)}`} />
      {sun.end && <Line text={`${hours.end || '结束'} ${sunPositionText(sun.end)}`} />}
      <Line text={sunTimes(sun)} />
      {blueHour && <Line text={`蓝调 ${blueHour.start}–${blueHour.end}`} />}
      <Note text={sun.phaseNote} />
    </Card>
  );
}

interface AdviceProps {
  readonly conditions: Conditions;
  readonly polish: PolishState;
  readonly planId: string;
}

function Advice({ conditions, polish, planId }: AdviceProps) {
  const { advice } = conditions;
  const polished = polish.advice.value;
  // The request names the plan by its id, so the service's consent alone is not enough.
  const canPolish = conditions.canPolish && planId !== '';
  // Keeps the card while polishing runs or after it failed, even without a single text; otherwise
  // its status and error would have no place to show.
  const hasNews = polish.isWriting.value || polish.errorText.value;
  // Without advice the card would be a bare title.
  if (advice.length + polished.length === 0 && !canPolish && !hasNews) return null;
  return (
    <CardBox testId="sp-advice">
      <div class={css.adviceHead}>
        <h3 class={css.adviceTitle}>创作建议</h3>
        {canPolish && (
          <ActionPillButton
            label="AI 润色"
            compact
            busy={polish.busy.value}
            testId="sp-polish"
            onTap={() => void polish.polish(planId)}
          />
        )}
      </div>
      <Numbered texts={advice} />
      {polished.length > 0 && (
        <>
          <h4 class={css.polishedTitle}>AI 润色后的建议</h4>
          <Numbered texts={polished} />
        </>
      )}
      <div class={css.polishStatus}>
        {polish.isWriting.value && <NoticeBanner message="正在润色……" />}
        <InlineMessageBox message={polish.errorText.value} testId="sp-polish-error" />
      </div>
    </CardBox>
  );
}

/**
 * Counts from 1 in each list, so the polished texts start again at 1. The index can be the key
 * because the paragraphs hold no state.
 */
const Numbered = ({ texts }: { texts: readonly string[] }) => (
  <>
    {texts.map((text, index) => (
      <p key={index} class={css.line}>
        {index + 1}. {text}
      </p>
    ))}
  </>
);

/**
 * The frame that the cards with facts share; the advice has its own because a button stands beside
 * its title.
 */
const Card = (props: { title: string; children: ComponentChildren; testId: string }) => (
  <CardBox testId={props.testId}>
    <h3 class={css.title}>{props.title}</h3>
    {props.children}
  </CardBox>
);

/**
 * Like `Note` and `Line`, gives no element for an empty text, so callers can pass on texts such as
 * `kelvinRange(light)` without a test.
 */
const Headline = ({ text }: { text: string }) => (text ? <p class={css.headline}>{text}</p> : null);
const Note = ({ text }: { text: string }) =>
  text ? (
    <div class={css.note}>
      <NoticeBanner message={text} />
    </div>
  ) : null;
const Line = ({ text }: { text: string }) => (text ? <p class={css.line}>{text}</p> : null);
