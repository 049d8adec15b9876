import { FilledButton, OutlinedButton } from '../../ui/buttons.tsx';
import { icons, PathIcon } from '../../ui/icons.tsx';
import { FeaturePage } from '../../ui/page-frames.tsx';
import { SheetBody, SheetParagraph, SheetTitle } from '../../ui/sheets.tsx';
import css from './feature-placeholder-page.module.css';
import type { ActionResult } from './shell-actions.tsx';

const features = {
  upload: {
    title: '上传',
    icon: icons.image,
    text: '原生上传（相机、相册多选、自动压缩、后台继续）正在开发中。现在可以先用网页上传。',
  },
  scan: {
    title: '扫一扫',
    icon: icons.scan,
    text: '扫码正在开发中。之后可以扫创作者卡片和作品的二维码，直接在 App 里打开。',
  },
};

interface FeaturePlaceholderProps {
  readonly feature: keyof typeof features;
  readonly onClose: (result?: ActionResult) => void;
}

/** Stands in for what the app does not have yet, and offers the way there is instead. */
export function FeaturePlaceholderPage({ feature, onClose }: FeaturePlaceholderProps) {
  const { title, icon, text } = features[feature];
  const buttons = (
    <div class={css.buttons}>
      {feature === 'upload' && (
        <FilledButton
          label="暂用网页上传"
          testId="placeholder-web-upload"
          onTap={() => onClose({ path: '/upload', isWebPath: true })}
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
        </div>
      </SheetBody>
    </FeaturePage>
  );
}
