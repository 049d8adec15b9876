/*
 * Lets the user choose a file format, start saving all pictures, and follow or stop that. The
 * parts read the signals of one ImageExport and so change together: while it is busy, the picker
 * and the button get no handler, and the status shows the progress with a link that calls
 * cancel(). Once the progress is gone, the status shows errorText, if there is one.
 */
import { ActionPillButton, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { DropDownField } from '../../ui/inputs/form-rows.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import type { EditorSession } from '../session/editor-session.ts';
import css from './export-bar.module.css';
import type { ImageExport } from './image-export.ts';

interface ExportProps {
  readonly exporter: ImageExport;
  readonly session: EditorSession;
}

/**
 * Saving reads the format once, at its start. A choice made meanwhile would not match the files
 * being written.
 */
export const FormatPicker = ({ exporter, session }: ExportProps) => (
  <div class={css.format}>
    <DropDownField
      options={session.config.formats}
      value={exporter.formatFor(session)}
      label="保存格式"
      testId="pcp-format"
      onSelect={exporter.busy.value ? undefined : (code) => exporter.setFormat(code)}
    />
  </div>
);

export function SaveAllButton({ exporter, onSave }: Pick<ExportProps, 'exporter'> & { onSave: () => void }) {
  const isBusy = exporter.busy.value;
  return (
    <ActionPillButton
      label={isBusy ? '正在导出…' : '保存全部图片'}
      primary
      compact
      testId="pcp-save"
      onTap={isBusy ? undefined : onSave}
    />
  );
}

/** The progress of saving, or which pictures it could not save. */
export function ExportStatus({ exporter }: Pick<ExportProps, 'exporter'>) {
  const [progress, missing] = [exporter.progress.value, exporter.errorText.value];
  if (!progress && !missing) return null;
  if (!progress) {
    return (
      <div class={css.missing}>
        <InlineMessageBox message={missing} testId="pcp-missing" />
      </div>
    );
  }
  // `done` counts the pictures already dealt with, failed ones included, so the text adds one: 0
  // of 3 reads 1 / 3.
  const { done, total } = progress;
  return (
    <div class={css.progress}>
      <progress value={done} max={total} aria-label="正在导出" />
      <span data-testid="pcp-progress">
        {done + 1} / {total}
      </span>
      <TextLinkButton label="停止" testId="pcp-stop" onTap={() => exporter.cancel()} />
    </div>
  );
}
