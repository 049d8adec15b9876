/*
 * Offers three buttons for an open plan: export as a long image, print, and share. Each reads the
 * plan it is given and opens a sheet or dialog on a tap. The print and share buttons also read the
 * plan's reply signal while rendering, so their labels follow a new reply.
 */
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { showGeneratedImageSheet } from '../../images/render-sheet.tsx';
import { ActionPillButton, TextButton } from '../../ui/inputs/buttons.tsx';
import { DialogFrame, showDialog } from '../../ui/layers/dialogs.tsx';
import type { OpenPlan } from '../shoot-plan.ts';
import { showPlanShareSheet } from './plan-share-sheet.tsx';

// The ways in which a plan leaves the phone.

interface PlanButtonProps {
  readonly plan: OpenPlan;
}

/** Shows the form as it stands, saved or not, as pictures for the album. */
export function LongImageButton({ plan }: PlanButtonProps) {
  const app = useAppScope();
  // `plan.body` is read at the tap, not at the render, so the latest edits are in the picture. The
  // fields travel as one JSON string.
  const show = () =>
    showGeneratedImageSheet(app, {
      renderKind: 'shoot-plan-image',
      params: { queue_id: String(plan.queueId), lang: 'zh', fields: JSON.stringify(plan.body) },
      fileBase: `tavlo-plan-${plan.queueId}`,
      title: '策划单长图',
      note: '长图由 Tavlo 生成，只有你自己能取到。',
    });
  return <ActionPillButton label="导出长图" compact fillWidth testId="sp-export" onTap={() => void show()} />;
}

/** Says where a plan can be printed; the phone itself doesn't print. */
export function PrintPlanButton({ plan }: PlanButtonProps) {
  const app = useAppScope();
  // As long as there is no reply, printing counts as not allowed and the label names the
  // membership.
  const isAllowed = plan.reply.value?.canPrint === true;
  return (
    <ActionPillButton
      label={isAllowed ? '打印 A4' : '打印 A4（会员）'}
      compact
      fillWidth
      testId="sp-print"
      onTap={() => void showPrintDialog(app, isAllowed)}
    />
  );
}

async function showPrintDialog({ api, openRoute }: AppScope, isAllowed: boolean): Promise<void> {
  // Takes the host alone out of the site's address, as people have to type it on a computer.
  const { host } = new URL(api.hosts.canonicalSiteUrl('/'));
  const [title, text] = isAllowed
    ? [
        '打印 A4',
        `A4 排版打印要用浏览器的打印功能：请在电脑上打开 ${host} 的这份策划单打印，或在打印对话框里存成 PDF。`,
      ]
    : ['A4 打印是会员功能', '开通会员后可以按 A4 排版打印，或在打印对话框里存成 PDF。长图导出免费。'];
  // Only the membership button closes with `true`; the other passes nothing, so no page opens
  // after it.
  const wantsMembership = await showDialog((close) => (
    <DialogFrame
      title={title}
      actions={
        <>
          <TextButton label="知道了" testId="sp-print-ok" onTap={() => close()} />
          {!isAllowed && <TextButton label="开通会员" testId="sp-print-vip" onTap={() => close(true)} />}
        </>
      }
    >
      {text}
    </DialogFrame>
  ));
  if (wantsMembership) openRoute('/billing/vip');
}

/**
 * Before the reply has come, the label is the one for a plan that isn't shared.
 */
export function SharePlanButton({ plan }: PlanButtonProps) {
  const app = useAppScope();
  return (
    <ActionPillButton
      label={plan.reply.value?.share.isActive ? '分享中' : '分享'}
      compact
      fillWidth
      testId="sp-share"
      onTap={() => void showPlanShareSheet(app, plan)}
    />
  );
}
