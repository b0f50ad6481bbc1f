import { Plus } from 'lucide-react';
import { useEffect, useEffectEvent, useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { EmptyState } from '@/kit/status/EmptyState';
import type { EditorCore } from '../../../core/EditorCore';
import { useEditor } from '../../../core/hooks/useEditor';
import { getVisualElementBoundsAtTime } from '../../../geometry/elementBounds';
import type { Size } from '../../../geometry/points';
import { replaceMask, withMaskParams } from '../../../masks/elementMasks';
import { buildDefaultMask, getAllMaskDefinitions } from '../../../masks/maskRegistry';
import { elementEnd, type MaskableElement } from '../../../model/elements';
import type { MaskType } from '../../../model/masks';
import { clamp } from '../../../model/numbers';
import { ShapeIcon } from '../../../ui/icons';
import {
  type ElementProps,
  useCommittedElement,
  useElementPreviewEdit,
} from '../params/useElementPreviewEdit';
import frame from '../properties.module.css';
import { TabHeader } from '../TabHeader';
import { MaskItemSection } from './MaskItemSection';
import styles from './masks.module.css';

/** The element's size as drawn at the playhead, or at its own nearest moment. None for one that isn't drawn. */
function displayedSize(editor: EditorCore, element: MaskableElement): Size | undefined {
  const tracks = editor.timeline.getShownTracks();
  if (!tracks) return undefined;
  const bounds = getVisualElementBoundsAtTime({
    tracks,
    currentTime: clamp(editor.playback.getCurrentTime(), element.startTime, elementEnd(element) - 1),
    canvasSize: editor.project.getActive().settings.canvasSize,
    mediaAssets: editor.media.getAssets(),
  }).find(({ elementId }) => elementId === element.id)?.bounds;
  return bounds && { width: Math.abs(bounds.width), height: Math.abs(bounds.height) };
}

function MasksEmptyState({ onAddMask }: { onAddMask(): void }) {
  return (
    <EmptyState
      className={frame.centred}
      icon={<ShapeIcon strokeWidth={1} />}
      title="暂无蒙版"
      hint="为该图层添加蒙版，用于遮盖或显示其部分区域。"
      actions={
        <Button variant="secondary" size="sm" onClick={onAddMask}>
          添加蒙版
        </Button>
      }
    />
  );
}

const onlyOneHint = (
  <span className={styles.hint}>
    目前每个片段仅支持一个蒙版。如需更多，请先复制该片段， 再为每份副本分别应用不同的蒙版。
  </span>
);

export function MasksTab({ element, trackId }: ElementProps<MaskableElement>) {
  const editor = useEditor();
  const ref = { trackId, elementId: element.id };
  const edit = useElementPreviewEdit({ ...ref, fallback: element });
  const masks = edit.renderElement.masks ?? [];
  // A mask that the menu only previews has no fields yet.
  const hasMask = Boolean(useCommittedElement({ element, trackId }).masks?.length);
  const [addButton, setAddButton] = useState<HTMLButtonElement | null>(null);
  const [isMenuOpen, setMenuOpen] = useState(false);

  const discardHovered = useEffectEvent(edit.discard);
  useEffect(() => (isMenuOpen ? () => discardHovered() : undefined), [isMenuOpen]);

  const withNew = (maskType: MaskType) => ({
    masks: [buildDefaultMask({ maskType, elementSize: displayedSize(editor, element) })],
  });
  const items = getAllMaskDefinitions().map(({ type, name, icon: { icon: Icon, strokeWidth } }) => ({
    key: type,
    label: name,
    icon: <Icon strokeWidth={strokeWidth} />,
    onHover: () => edit.previewUpdates(withNew(type)),
    // The preview isn't committed instead: the keys may choose another entry than the one under the pointer.
    onSelect: () => editor.timeline.updateElements({ updates: [{ ...ref, patch: withNew(type) }] }),
  }));

  return (
    <>
      <TabHeader title="蒙版">
        <Tooltip content={hasMask ? onlyOneHint : null} placement="bottom" delay={200}>
          <span className={styles.add}>
            <IconButton
              ref={setAddButton}
              size="sm"
              label="添加蒙版"
              aria-haspopup="menu"
              disabled={hasMask}
              onClick={() => setMenuOpen(!isMenuOpen)}
            >
              <Plus />
            </IconButton>
          </span>
        </Tooltip>
      </TabHeader>
      <DropdownMenu
        open={isMenuOpen}
        onClose={() => setMenuOpen(false)}
        anchorEl={addButton}
        align="end"
        items={items}
        onContentMouseLeave={edit.discard}
      />
      {hasMask ? (
        masks.map(mask => (
          <MaskItemSection
            key={mask.id}
            {...ref}
            mask={mask}
            previewParam={key => value =>
              edit.previewUpdates({
                masks: replaceMask(masks, withMaskParams(mask, { [key]: value })),
              })
            }
            onCommit={edit.commit}
            onCancel={edit.discard}
          />
        ))
      ) : (
        <MasksEmptyState onAddMask={() => setMenuOpen(true)} />
      )}
    </>
  );
}
