import type { ComponentChildren } from 'preact';
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { parseUrl } from '../../platform/parse-url.ts';
import { InlineLink } from '../../ui/inputs/inline-link.tsx';
import { asJsonMapList, isJsonObject, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { ArticlePicture } from './article-picture.tsx';
import css from './rich-text-spans.module.css';

/** Runs of text with their marks, and small pictures among them, in the style of what is around them. */
export const renderRichSpans = (spans: unknown): ComponentChildren =>
  asJsonMapList(spans).map((span, index) =>
    isJsonObject(span.img) ? (
      <ArticlePicture key={index} link={textOrEmpty(span.img.src)} isInline />
    ) : (
      <TextRun key={index} span={span} />
    ),
  );

function TextRun({ span }: { span: JsonObject }) {
  const { href } = span;
  const text = textOrEmpty(span.text);
  const look = lookOf(span);
  const run = look ? <span class={look}>{text}</span> : text;
  if (typeof href !== 'string' || !href) return <>{run}</>;
  return (
    <RichLink href={href} isExternal={span.external === true}>
      {run}
    </RichLink>
  );
}

/** Code looks the same whatever else the run is marked with. */
function lookOf(span: JsonObject): string {
  if (span.code === true) return css.code!;
  return ['bold', 'italic', 'strike']
    .filter((mark) => span[mark] === true)
    .map((mark) => css[mark])
    .join(' ');
}

interface RichLinkProps {
  readonly href: string;
  readonly isExternal: boolean;
  readonly children: ComponentChildren;
}

function RichLink({ href, isExternal, children }: RichLinkProps) {
  const app = useAppScope();
  return (
    <InlineLink class={css.link} onOpen={() => openRichLink(app, href, isExternal)}>
      {children}
    </InlineLink>
  );
}

/** Opens a path in the app and a web address outside it; other addresses lead nowhere. */
function openRichLink(
  app: Pick<AppScope, 'openRoute' | 'openExternalUri'>,
  href: string,
  isExternal: boolean,
): void {
  if (!isExternal && href.startsWith('/')) {
    app.openRoute(href);
    return;
  }
  const url = parseUrl(href);
  if (url && /^https?:$/.test(url.protocol)) void app.openExternalUri(url);
}
