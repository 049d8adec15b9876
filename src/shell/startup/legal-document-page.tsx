/*
 * Shows one of the bundled agreements as a page pushed over the current one. The text is an asset
 * imported on demand; once there, it is parsed into blocks, and each block is drawn according to
 * its kind. The outcome of the load lives in a single state value: undefined while it is under
 * way, 'failed' after a rejected import, and otherwise the list of blocks.
 */
import { useEffect, useState } from 'preact/hooks';
import { pushPage } from '../../ui/layers/layers.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import css from './legal-document-page.module.css';
import { type LegalBlock, parseLegalText, splitBoldRuns } from './legal-text.ts';

export type LegalDoc = 'terms' | 'privacy';

/**
 * Each `load` is a function, so a text is imported only when its page is mounted. With `?raw` the
 * bundler gives the file's content as a string in `default`.
 */
const documents = {
  terms: { title: '用户协议', load: () => import('../../assets/legal/terms.md?raw') },
  privacy: { title: '隐私政策', load: () => import('../../assets/legal/privacy.md?raw') },
};

/** Opens one of the agreements that come with the app, so that they can be read before any request. */
export const openLegalDocument = (doc: LegalDoc) =>
  pushPage((close) => <LegalDocumentPage doc={doc} onBack={() => close()} />, {
    label: documents[doc].title,
  });

function LegalDocumentPage({ doc, onBack }: { doc: LegalDoc; onBack: () => void }) {
  const [blocks, setBlocks] = useState<readonly LegalBlock[] | 'failed'>();
  useEffect(() => {
    // Until one of the two handlers has run, the page shows just its frame and title.
    documents[doc].load().then(
      (file) => setBlocks(parseLegalText(file.default)),
      () => setBlocks('failed'),
    );
  }, [doc]);
  return (
    <FeaturePage title={documents[doc].title} onBack={onBack} testId={`legal-doc-${doc}`}>
      {blocks === 'failed' && <p class={css.failed}>协议内容读取失败，请重新打开 App 后再试。</p>}
      {Array.isArray(blocks) && (
        <ScrollArea class={css.text}>
          {blocks.map((block, index) => (
            <Block key={index} block={block} />
          ))}
          <p class={css.note}>
            以上为 App 内置的协议文本。协议更新后，以 Tavlo 网站公布的版本为准，届时 App 会请你重新确认。
          </p>
        </ScrollArea>
      )}
    </FeaturePage>
  );
}

/**
 * Only paragraphs and the values of rows go through `Rich`; in titles, headings and row labels a
 * "**" would show as typed.
 */
function Block({ block }: { block: LegalBlock }) {
  const { kind, text, detail } = block;
  switch (kind) {
    case 'title':
      return <h2 class={css.title}>{text}</h2>;
    case 'heading':
      return <h3 class={css.heading}>{text}</h3>;
    case 'subheading':
      return <h4 class={css.subheading}>{text}</h4>;
    case 'paragraph':
      return (
        <p class={css.paragraph}>
          <Rich text={text} />
        </p>
      );
    case 'row':
      return (
        <div class={css.row}>
          <p class={css.rowLabel}>{text}</p>
          <p>
            <Rich text={detail} />
          </p>
        </div>
      );
  }
}

function Rich({ text }: { text: string }) {
  return (
    <>
      {splitBoldRuns(text).map((run) => (run.isBold ? <strong key={run.text}>{run.text}</strong> : run.text))}
    </>
  );
}
