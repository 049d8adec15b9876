/*
 * Shows a page for a feature that a request names, with title, icon and text taken from a fixed
 * table. What the request carries decides the buttons: a web path adds a way to the web page, and
 * sharing with a link adds a copy button. Going on to the web closes the page with a result that
 * `ShellActions` acts on, while going back closes it without one, so nothing is opened next.
 */
import { useAppScope } from '../../app-scope.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { copyTextWithSnack } from '../../ui/layers/messages.tsx';
import { SheetBody, SheetParagraph, SheetTitle } from '../../ui/layers/sheets.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import type { FeatureRequest } from '../navigation/shell-web-page.ts';
import css from './feature-placeholder-page.module.css';
import type { ActionResult } from './shell-actions.tsx';

/**
 * The page destructures the entry it finds here without a check, so a feature without an entry
 * would throw during rendering.
 */
const features = {
  upload: {
    title: '上传',
    icon: icons.image,
    text: '原生上传（相机、相册多选、自动压缩、后台继续）正在开发中。现在可以先用网页上传。',
  },
  viewImage: {
    title: '看大图',
    icon: ['p:M14 4h6v6M10 20H4v-6M20 4l-7 7M4 20l7-7'],
    text: '原生看大图（缩放、左右滑动切换、保存到相册）正在开发中。',
  },
  share: {
    title: '分享',
    icon: icons.share,
    text: '系统分享正在开发中。现在可以先复制链接发给朋友。',
  },
};

interface FeaturePlaceholderProps extends FeatureRequest {
  readonly onClose: (result?: ActionResult) => void;
}

/** Stands in for what the app does not have yet, and offers the way there is instead. */
export function FeaturePlaceholderPage(props: FeaturePlaceholderProps) {
  const { feature, workId, link, webPath, onClose } = props;
  const { clipboard } = useAppScope().deps;
  const { title, icon, text } = features[feature];
  // `isWebPath` makes the shell use `openPath` instead of `openRoute`. Copying the link leaves the
  // page open.
  const buttons = (
    <div class={css.buttons}>
      {webPath && (
        <FilledButton
          label="暂用网页上传"
          testId="placeholder-web-upload"
          onTap={() => onClose({ path: webPath, isWebPath: true })}
        />
      )}
      {feature === 'share' && link && (
        <FilledButton
          label="复制链接"
          testId="placeholder-copy-link"
          onTap={() => void copyTextWithSnack(clipboard, link.href, '链接已复制')}
        />
      )}
      <OutlinedButton label="返回" testId="placeholder-back" onTap={() => onClose()} />
    </div>
  );
  return (
    <FeaturePage title={title} onBack={() => onClose()}>
      <SheetBody footer={buttons}>
        <div class={css.content}>
          <PathIcon commands={icon} size={64} />
          <SheetTitle text={title} />
          <SheetParagraph text={text} />
          {workId && <SheetParagraph text={`作品编号：${workId}`} />}
          {link && <p class={css.link}>{link.href}</p>}
        </div>
      </SheetBody>
    </FeaturePage>
  );
}
