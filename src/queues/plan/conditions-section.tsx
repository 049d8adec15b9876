import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, isJsonObject, textOrEmpty } from '../../net/json.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { CardBox, PillTag } from '../../ui/pages/cards.tsx';
import { LoadErrorView, SectionHeading, useRetries } from '../../ui/pages/page-frames.tsx';
import { planIdOf } from './conditions-query.ts';
import css from './conditions-section.module.css';
import type { ConditionsState } from './conditions-state.ts';
import {
  blueHour,
  kelvinRange,
  kelvinText,
  sunPositionText,
  sunTimes,
  temperatureText,
  weatherDetails,
} from './conditions-texts.ts';
import type { PolishState } from './polish-state.ts';
import type { ShootPlanEditorState } from './shoot-plan-editor-state.ts';

/** What awaits the shoot on its day, and what to make of it. */
export function ConditionsSection({ state }: { state: ShootPlanEditorState }) {
  const { conditions, polish } = state;
  const reply = conditions.conditions.value;
  const planId = planIdOf(asJsonMap(state.reply.value?.plan));
  return (
    <>
      <SectionHeading title="拍摄条件" />
      <ArrivingContent>
        {reply ? (
          <div class={css.cards}>
            <Conditions reply={reply} />
            <Advice reply={reply} polish={polish} planId={planId} />
          </div>
        ) : (
          <NoConditions state={conditions} />
        )}
      </ArrivingContent>
    </>
  );
}

function NoConditions({ state }: { state: ConditionsState }) {
  const message = state.loadError.value;
  return message ? <Failed message={message} onRetry={() => void state.load()} /> : <LoadErrorView />;
}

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

function Conditions({ reply }: { reply: JsonObject }) {
  const [weather, sun, light] = [reply.weather, reply.sun, reply.light].map(asJsonMap) as [
    JsonObject,
    JsonObject,
    JsonObject,
  ];
  const tip = textOrEmpty(reply.studio_tip);
  const notes = Array.isArray(reply.notes) ? reply.notes.map(textOrEmpty) : [];
  return (
    <>
      {weather.shown === true && <Weather weather={weather} />}
      {isKnown(sun) && <Sun sun={sun} slot={asJsonMap(reply.slot)} />}
      {isKnown(light) && (
        <Card title="色温估算" testId="sp-cond-light">
          <Headline text={kelvinText(light)} />
          <Line text={kelvinRange(light)} />
          <Line text={textOrEmpty(light.note)} />
        </Card>
      )}
      {tip && (
        <Card title="棚拍" testId="sp-cond-studio">
          <Line text={tip} />
        </Card>
      )}
      {[...new Set(notes)].map((note) => (
        <NoticeBanner key={note} message={note} />
      ))}
    </>
  );
}

const isKnown = (map: JsonObject) => Object.keys(map).length > 0;

function Weather({ weather }: { weather: JsonObject }) {
  const entry = asJsonMap(weather.entry);
  const isTrend = weather.trend === true;
  const trendNote = textOrEmpty(weather.trend_note);
  return (
    <Card title="天气" testId="sp-cond-weather">
      {weather.status === 'ok' && isKnown(entry) ? (
        <>
          {isTrend && (
            <PillTag
              text={textOrEmpty(weather.trend_label) || '趋势，仅供参考'}
              fill="var(--amber-fill)"
              colour="var(--amber-text)"
            />
          )}
          <Headline text={[textOrEmpty(entry.text), temperatureText(entry)].filter(Boolean).join(' ')} />
          <Line text={weatherDetails(entry)} />
          <Line text={entry.kind === 'hourly' ? '逐小时预报' : '逐日预报（白天）'} />
          {isTrend && <Note text={trendNote} />}
        </>
      ) : (
        <NoticeBanner message={textOrEmpty(weather.message) || '暂时查不到天气。'} />
      )}
      <p class={css.source}>天气数据：{textOrEmpty(weather.source) || '和风天气'}</p>
    </Card>
  );
}

function Sun({ sun, slot }: { sun: JsonObject; slot: JsonObject }) {
  return (
    <Card title="太阳方向" testId="sp-cond-sun">
      <Headline text={textOrEmpty(sun.headline) || `太阳在${textOrEmpty(sun.direction)}`} />
      <Line text={`${textOrEmpty(slot.start) || '开始'} ${sunPositionText(sun)}`} />
      {isJsonObject(sun.end) && (
        <Line text={`${textOrEmpty(slot.end) || '结束'} ${sunPositionText(sun.end)}`} />
      )}
      <Line text={sunTimes(sun)} />
      <Line text={blueHour(sun)} />
      <Note text={textOrEmpty(sun.phase_note)} />
    </Card>
  );
}

interface AdviceProps {
  readonly reply: JsonObject;
  readonly polish: PolishState;
  readonly planId: string;
}

function Advice({ reply, polish, planId }: AdviceProps) {
  const advice = asJsonMapList(reply.advice).map(({ text }) => textOrEmpty(text));
  const polished = polish.advice.value;
  const canPolish = asJsonMap(reply.features).polish === true && planId !== '';
  const hasNews = polish.isWriting.value || polish.errorText.value;
  // A title over nothing would look as if something were missing.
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

const Numbered = ({ texts }: { texts: readonly string[] }) => (
  <>
    {texts.map((text, index) => (
      <p key={index} class={css.line}>
        {index + 1}. {text}
      </p>
    ))}
  </>
);

const Card = (props: { title: string; children: ComponentChildren; testId: string }) => (
  <CardBox testId={props.testId}>
    <h3 class={css.title}>{props.title}</h3>
    {props.children}
  </CardBox>
);

const Headline = ({ text }: { text: string }) => (text ? <p class={css.headline}>{text}</p> : null);
const Note = ({ text }: { text: string }) =>
  text ? (
    <div class={css.note}>
      <NoticeBanner message={text} />
    </div>
  ) : null;
const Line = ({ text }: { text: string }) => (text ? <p class={css.line}>{text}</p> : null);
