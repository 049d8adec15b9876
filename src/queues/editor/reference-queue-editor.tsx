/*
 * Lets the user change a queue on one page, where every edit goes into a single
 * `QueueEditorState`. The name field, the type chips, the remove buttons and the sortable list
 * write to that state, and the page draws itself from its signals. Nothing leaves the page as
 * saved until `save` succeeds, which also closes it. Adding pictures happens on another route, so
 * that way out first asks `mayReplaceInput`. Deleting sits at the bottom, behind a confirmation.
 */
import { useAppScope } from '../../app-scope.ts';
import { mayReplaceInput } from '../../state/form-state.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap, Pressable } from '../../ui/inputs/buttons.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { ErrorSlot } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { FeaturePage, MiniAppPageBody } from '../../ui/pages/page-frames.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import { ReorderList } from '../../ui/touch/reorder-list.tsx';
import { HiddenPicture } from '../hidden-picture.tsx';
import { QueueNameField } from '../queue-name-field.tsx';
import {
  type QueueItem,
  queuePath,
  type ReferenceQueue,
  type ReferenceType,
  referenceTypes,
  typeLooks,
} from '../reference-queue.ts';
import { TypeChip } from '../type-chip.tsx';
import { type EditedItem, QueueEditorState } from './queue-editor-state.ts';
import css from './reference-queue-editor.module.css';

/**
 * The second command is SVG path data: a bar from x 8 to x 16 at y 12, the minus sign of the
 * remove button.
 */
const takeOut = ['c:12,12,9', 'p:M8 12h8'];

interface QueueEditorProps {
  /**
   * The item limit and `isOwn` are read from this prop, while the count on the page comes from the
   * edited items in the state.
   */
  readonly queue: ReferenceQueue;
  /** The queue's pictures, sorted by type. */
  readonly items: readonly QueueItem[];
  /**
   * Called by the back button and after a successful save.
   */
  readonly onClose: () => void;
}

/**
 * Edits a queue: its name, the types of its pictures and their order. It can also add pictures or delete the
 * queue.
 */
export function ReferenceQueueEditor({ queue, items, onClose }: QueueEditorProps) {
  const app = useAppScope();
  const state = useScreenState(() => new QueueEditorState(app, queue, items));
  // Reading the signal during render makes the page draw again when it changes. While it is true,
  // the add pills have no tap handler, so nobody can leave for the search in the middle of a save.
  const isBusy = state.busy.value;
  const save = async () => {
    // A save that does not succeed leaves the page open with the edits in place, and `errorText`
    // has its slot above the list.
    if (await state.save()) onClose();
  };
  const add = async (type: ReferenceType) => {
    // The search is a different route and this step saves nothing, so the user can still stay with
    // his unsaved edits.
    if (!(await mayReplaceInput(state))) return;
    // The route carries both the queue and the type; for queue 11 the path starts with the queue's
    // own path and ends in `/add/search?reference_type=` and the tapped type.
    app.openRoute(`${queuePath(state.queueId)}/add/search?reference_type=${type}`);
  };
  return (
    <FeaturePage
      title="编辑队列"
      onBack={onClose}
      actions={
        <span class={css.save}>
          <ActionPillButton
            label="保存"
            primary
            compact
            busy={isBusy}
            testId="rq-edit-save"
            onTap={() => void save()}
          />
        </span>
      }
    >
      <MiniAppPageBody bottom={<Bottom state={state} isOwn={queue.isOwn} />}>
        <QueueNameField name={state.name} faulty={state.isFaulty(state.name)} />
        <p class={css.count}>{countLine(state.items.value.length, queue.itemLimit)}</p>
        <ChipWrap>
          {referenceTypes.map((type) => (
            <ActionPillButton
              key={type}
              label={`添加${typeLooks[type].label}图`}
              icon={icons.add}
              compact
              testId={`rq-add-${type}`}
              onTap={isBusy ? undefined : () => void add(type)}
            />
          ))}
        </ChipWrap>
        <div class={css.error}>
          <ErrorSlot message={state.errorText.value} busy={isBusy} testId="rq-edit-error" />
        </div>
        <div class={css.list}>
          <ReorderList
            items={state.items.value}
            renderItem={(item) => <Item item={item} state={state} />}
            onMove={(from, to) => state.move(from, to)}
            testId="rq-edit-list"
          />
        </div>
      </MiniAppPageBody>
    </FeaturePage>
  );
}

function countLine(count: number, limit: number | undefined): string {
  const how = '拖动图片排顺序，点分类切换';
  // Compared with `undefined` and not by truthiness, so that a limit of 0 is still shown as a
  // limit.
  if (limit === undefined) return `${count} 张 · ${how}`;
  // With 12 pictures and a limit of 60 this says that 48 more fit. With 62 it says 0, since the
  // difference of -2 is raised to 0.
  return `${count} / ${limit} 张 · ${how} · 还能加 ${Math.max(limit - count, 0)} 张`;
}

/**
 * One row of the list. It changes nothing itself but passes the item's id to the state, so a tap
 * hits the right picture even after the rows were reordered. A hidden picture gets a placeholder
 * in place of its thumbnail, and other thumbnails are drawn only once the row is near the
 * viewport.
 */
function Item({ item, state }: { item: EditedItem; state: QueueEditorState }) {
  return (
    <div class={css.item}>
      <span class={css.thumb}>
        {item.isHidden ? (
          <HiddenPicture />
        ) : (
          <NearViewportGate>
            {(isNear) => isNear && <MediaImageView link={item.thumbUrl} width={56} height={72} />}
          </NearViewportGate>
        )}
      </span>
      <span class={css.types}>
        {referenceTypes.map((type) => (
          <TypeChip
            key={type}
            label={typeLooks[type].label}
            colour={typeLooks[type].colour}
            isOn={item.type === type}
            small
            testId={`rq-type-${item.id}-${type}`}
            onTap={() => state.setType(item.id, type)}
          />
        ))}
      </span>
      <Pressable
        class={css.remove!}
        label={`把${item.label}移出队列`}
        testId={`rq-remove-${item.id}`}
        onTap={() => state.remove(item.id)}
      >
        <PathIcon commands={takeOut} size={22} />
      </Pressable>
    </div>
  );
}

/**
 * Reads `busy` itself, so that the delete button loses its tap handler while the state is at work.
 * Users with whom the queue is shared see the note but no button.
 */
function Bottom({ state, isOwn }: { state: QueueEditorState; isOwn: boolean }) {
  const remove = async () => {
    const isMeant = await showConfirmDialog({
      title: '删除队列',
      message: '确定删除这个例图队列吗？队列内的原图不会被删除。拍摄策划单和它的分享链接会一起删除。',
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'rq-delete-ok',
    });
    if (isMeant) await state.delete();
  };
  return (
    <div class={css.bottom}>
      <p>没有图的分类保存后不会在队列里显示。</p>
      {isOwn && (
        <ActionPillButton
          label="删除队列"
          danger
          compact
          testId="rq-delete"
          onTap={state.busy.value ? undefined : () => void remove()}
        />
      )}
    </div>
  );
}
