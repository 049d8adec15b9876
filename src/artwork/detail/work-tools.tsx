/*
 * Draws the shooting aids of a work and, below them, what its owner can manage. `WorkTools` hands
 * the work and the page's state down, and the parts check the work's rights with `can` to decide
 * whether they show, stand disabled or act. Changes run through `state.actionsOf(work)`, whose
 * `busy` signal is shared, so an upload and a deletion take notice of each other. Pose material
 * that the work lacks is not made here: those tools lead to the work's own path through
 * `app.openPath`.
 */
import type { ComponentChildren } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { Pressable, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { openImageViewer } from '../viewer/open-image-viewer.tsx';
import type { Work } from '../work.ts';
import type { ArtworkDetailState } from './artwork-detail-state.ts';
import css from './work-tools.module.css';

interface ToolsProps {
  readonly state: ArtworkDetailState;
  readonly work: Work;
}

/** How to take a picture like this one; and for its owner, what there is to put right. */
export function WorkTools(props: ToolsProps) {
  const { work } = props;
  return (
    <>
      {work.can('can_pose_view') && (
        <>
          <h2>动作参考</h2>
          <PoseTools work={work} />
        </>
      )}
      <h2>拍摄参考</h2>
      <div class={css.row}>
        <LightingTool {...props} />
        <GuidanceTool {...props} />
      </div>
      <Management {...props} />
    </>
  );
}

function PoseTools({ work }: { work: Work }) {
  const app = useAppScope();
  const openWebPage = () => app.openPath(work.path);
  // An existing sketch goes before the right to make one. With a link the tool opens the viewer,
  // without one but with the right it leads to the work's path, and with neither it is left out.
  const link = work.poseSketchUrl;
  return (
    <div class={css.row}>
      <Tool icon={icons.camera} label="前置相机" look={css.camera} testId="tool-camera" onTap={openWebPage} />
      {(link || work.can('can_pose_generate')) && (
        <Tool
          icon={skeletonIcon}
          label={link ? '姿势骨架' : '生成骨骼'}
          look={css.sketch}
          testId="tool-sketch"
          onTap={link ? () => openImageViewer(app, { link, label: '姿势骨架' }) : openWebPage}
        />
      )}
    </div>
  );
}

function LightingTool({ state, work }: ToolsProps) {
  const app = useAppScope();
  const actions = state.actionsOf(work);
  const look = { icon: icons.lightBulb, look: css.lighting, testId: 'tool-lighting' };
  const link = work.lightingUrl;
  // When the work has a lighting picture, viewing it goes before uploading, even for those who may
  // manage it; they replace it through the links in `Management`. If there is no link yet, the
  // tool keeps its label but is disabled.
  if (work.hasLighting.value) {
    const open = () => openImageViewer(app, { link, label: '灯位图' });
    return <Tool {...look} label="灯位图" onTap={link ? open : undefined} />;
  }
  if (!work.can('can_manage_lighting')) return <Tool {...look} label="当前无灯位图" />;
  return (
    <Tool
      {...look}
      label="上传灯位图"
      busy={actions.busy.value}
      onTap={() => void actions.uploadLighting()}
    />
  );
}

function GuidanceTool({ state, work }: ToolsProps) {
  const app = useAppScope();
  const hasGuidance = work.poseGuidance !== undefined;
  // `WorkTools` renders this tool without a check of its own, so the right to view poses is tested
  // here. Somebody with `can_pose_generate` but without `can_pose_view` gets nothing.
  if (!work.can('can_pose_view') || !(hasGuidance || work.can('can_pose_generate'))) return null;
  return (
    <Tool
      icon={curveIcon}
      label={hasGuidance ? '动作引导' : '生成动作引导'}
      look={css.pose}
      testId="tool-pose"
      onTap={() => {
        if (hasGuidance) void state.actionsOf(work).openPoseSheet();
        else app.openPath(work.path);
      }}
    />
  );
}

interface ToolProps {
  readonly icon: IconCommands;
  readonly label: string;
  readonly look: string | undefined;
  readonly testId: string;
  readonly busy?: boolean;
  /** Without `onTap` the tool is disabled. */
  readonly onTap?: () => void;
}

/**
 * `press` carries `testId`, `busy` and `onTap` on unchanged, so a missing `onTap` reaches
 * `Pressable` as missing and disables it.
 */
function Tool({ icon, label, look, ...press }: ToolProps) {
  return (
    <Pressable {...press} class={`${css.tool} ${look}`}>
      <PathIcon commands={icon} size={22} />
      {label}
    </Pressable>
  );
}

function Management({ state, work }: ToolsProps) {
  const actions = state.actionsOf(work);
  const isBusy = actions.busy.value;
  // Collected before rendering, so that the heading appears only when at least one button stands
  // under it. The lighting links below do not count for this.
  const buttons: ComponentChildren[] = [];
  if (work.can('can_edit_tags')) {
    buttons.push(
      <Pressable class={css.admin!} testId="admin-edit" onTap={() => void actions.openTagEditor()}>
        <PathIcon commands={icons.edit} size={18} />
        编辑 Tag
      </Pressable>,
    );
  }
  if (work.can('can_delete')) {
    buttons.push(
      <Pressable
        class={`${css.admin} ${css.danger}`}
        testId="admin-delete"
        busy={isBusy}
        onTap={() => void actions.deleteImage()}
      >
        <PathIcon commands={icons.trash} size={18} />
        删除图片
      </Pressable>,
    );
  }
  // The links need a lighting picture to work on; the first upload is offered by `LightingTool`
  // instead. They have no `busy` of their own, so they lose their `onTap` while an action runs.
  return (
    <>
      {buttons.length > 0 && (
        <>
          <h2>管理</h2>
          <div class={css.row}>{buttons}</div>
        </>
      )}
      {work.can('can_manage_lighting') && work.hasLighting.value && (
        <div class={css.links}>
          <TextLinkButton
            label="更换灯位图"
            testId="admin-lighting-replace"
            onTap={isBusy ? undefined : () => void actions.uploadLighting()}
          />
          <span class={css.dangerText}>
            <TextLinkButton
              label="删除灯位图"
              testId="admin-lighting-delete"
              onTap={isBusy ? undefined : () => void actions.deleteLighting()}
            />
          </span>
        </div>
      )}
    </>
  );
}

const skeletonIcon = ['c:12,5,2.2', 'p:M12 7.2v6.3M6.5 10.5h11M12 13.5 8.5 20M12 13.5l3.5 6.5'];
const curveIcon = ['p:M4 18c5 0 4-12 9-12 3.5 0 3.5 5 7 5', 'c:4,18,1.4', 'c:20,11,1.4'];
