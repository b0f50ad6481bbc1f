import { useViewportStore } from '@xyflow/react';
import { Check, ImagePlus, Move, Pencil, Trash2, X } from 'lucide-react';
import { type KeyboardEvent, useState } from 'react';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { FloatingBox } from '@/canvas/nodes/shell/FloatingBox';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { onScreen } from '@/canvas/view/flow/viewport/viewMath';
import { checkUploadSize } from '@/common/uploadLimits';
import { sendWindowEvent } from '@/common/windowEvents';
import { chooseFiles } from '@/kit/chooseFiles';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { RenameField } from '@/kit/controls/RenameField';
import { TextField } from '@/kit/controls/TextField';
import { clearRoom } from '@/kit/covers/covers';
import { toast } from '@/kit/dialogs/toast';
import { keepInside } from '@/kit/keepInside';
import { isComposingKey } from '@/kit/keys';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { zLayers } from '@/kit/zLayers';
import { fitInUnit } from '@/storage/media/pixels/geometry';
import type { Frame } from '../../pictureRuns/pictureFrame';
import { storePicture } from '../../pictureRuns/pictures';
import type { ElementEditItem } from '../items';
import type { Selection } from '../selection/resolveSelection';
import {
  changeItem,
  chooseCandidate,
  commitItem,
  previewCandidate,
  removeItem,
  selectItem,
} from '../session/session';
import styles from './elementEdit.module.css';
import { ReferenceThumb } from './ReferenceThumb';

interface ChipProps {
  node: NodeView;
  item: ElementEditItem;
  frame: Frame;
  isNew: boolean;
  selection?: Selection;
}

/** The height of a chip with its gap, by action, in pixels of the screen. */
const rooms = { modify: 108, move: 130 };
const gap = 8;

/** Over a lower picture, in pixels of the screen, a chip would hide what is selected next. */
const leastHeight = 2 * rooms.move;

/** The side of the picture beside which more of the canvas is clear. */
function clearerSide({ id }: NodeView): 'left' | 'right' {
  const bounds = canvasViewport.boundsOf([id]);
  if (!bounds) return 'right';
  const picture = onScreen(bounds, canvasViewport.current());
  const room = canvasViewport.onPane(clearRoom('card'));
  return picture.x + picture.width / 2 > room.x + room.width / 2 ? 'left' : 'right';
}

/** Places the chip within the picture's height: under the selection, else over it, else on its lower end. */
function placeChip({ size }: NodeView, { bbox, action }: ElementEditItem, frame: Frame, zoom: number) {
  const room = rooms[action];
  const across = frame.left + (bbox.left + bbox.width / 2) * frame.width - size.width / 2;
  const top = Math.max(0, frame.top + bbox.top * frame.height) * zoom;
  const bottom = Math.min(size.height, frame.top + (bbox.top + bbox.height) * frame.height) * zoom;
  const height = size.height * zoom;
  const y = bottom + room <= height ? bottom : top >= room ? top - room : height - room;
  return `${across * zoom}px ${y - height + gap}px`;
}

/** The chip beside a selection, or beside a small picture, in which the user says how to change it. */
export function ElementEditChip({ node, item, frame, isNew, selection }: ChipProps) {
  const zoom = useViewportStore(({ transform }) => transform[2]);
  const [isOpen, setOpen] = useState(!isNew);
  const [side] = useState(() => clearerSide(node));
  const isBeside = node.size.height * zoom < leastHeight;

  function modify() {
    changeItem(item.id, { action: 'modify' });
    setOpen(true);
  }

  function move() {
    const { bbox, target = { left: bbox.left + 0.08, top: bbox.top + 0.08 } } = item;
    const { width, height } = bbox;
    changeItem(item.id, {
      action: 'move',
      target: fitInUnit({ left: target.left, top: target.top, width, height }),
    });
    setOpen(true);
  }

  return (
    <FloatingBox
      side={isBeside ? side : 'below'}
      style={{
        translate: isBeside ? undefined : placeChip(node, item, frame, zoom),
        zIndex: zLayers.NODE_UI + 2,
      }}
    >
      <div
        role="dialog"
        aria-label={item.name}
        className={`cx-panel ${styles.chip}`}
        onPointerDown={keepInside}
        onClick={keepInside}
        onDoubleClick={keepInside}
        onKeyDown={keepInside}
        onWheel={keepInside}
      >
        <div className={styles.chipRow}>
          <Candidates item={item} selection={selection} />
          <ItemName key={item.name} item={item} />
          {isOpen ? (
            item.action === 'modify' && <Reference nodeId={node.id} item={item} />
          ) : (
            <>
              <Button size="sm" variant="secondary" iconLeft={<Pencil />} onClick={modify}>
                修改
              </Button>
              <Button size="sm" variant="secondary" iconLeft={<Move />} onClick={move}>
                移动
              </Button>
            </>
          )}
          <IconButton size="sm" label="删除这处编辑" onClick={() => removeItem(item.id)}>
            <Trash2 size={14} />
          </IconButton>
        </div>
        {isOpen && item.action === 'move' && (
          <p className={styles.moveHint}>拖动连着虚线的那个框，放到你要的位置</p>
        )}
        {isOpen && <PromptRow item={item} isNew={isNew} />}
      </div>
    </FloatingBox>
  );
}

function PromptRow({ item: { id, action, prompt = '' }, isNew }: { item: ElementEditItem; isNew: boolean }) {
  const isMove = action === 'move';
  function leaveByKey(event: KeyboardEvent) {
    if (isComposingKey(event) || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    if (event.key === 'Enter') commitItem();
    else selectItem();
  }
  return (
    <div className={styles.chipRow}>
      <TextField
        autoFocus
        value={prompt}
        aria-label={isMove ? '补充移动说明' : '修改说明'}
        placeholder={isMove ? '补充移动说明' : '想怎么改'}
        onChange={text => changeItem(id, { prompt: text })}
        onKeyDown={leaveByKey}
      />
      <Button size="sm" iconLeft={<Check />} onClick={commitItem}>
        {isNew ? '添加' : '保存'}
      </Button>
    </div>
  );
}

function ItemName({ item: { id, name } }: { item: ElementEditItem }) {
  const [isRenaming, setRenaming] = useState(false);
  if (isRenaming)
    return (
      <RenameField
        aria-label="选区名称"
        className={`cx-field ${styles.nameField}`}
        name={name}
        onRename={next => changeItem(id, { name: next })}
        onClose={() => setRenaming(false)}
      />
    );
  return (
    <button
      type="button"
      className={styles.name}
      aria-label="重命名选区"
      title={name}
      onClick={() => setRenaming(true)}
    >
      {name}
    </button>
  );
}

/** Offers the other readings of the same click. */
function Candidates({ item, selection }: { item: ElementEditItem; selection?: Selection }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  const { candidates = [], chosen = 0 } = selection ?? {};
  const thumb = candidates[chosen]?.thumb;
  const picture = thumb && <img src={thumb} alt="" />;
  if (candidates.length < 2) return picture && <span className={styles.thumb}>{picture}</span>;
  return (
    <>
      <button
        type="button"
        aria-label="切换识别结果"
        title="切换识别结果"
        className={styles.thumb}
        onClick={event => setAnchor(anchor ? null : event.currentTarget)}
      >
        {picture ?? chosen + 1}
      </button>
      <DropdownMenu
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => {
          setAnchor(null);
          previewCandidate();
        }}
        aria-label="识别结果"
        items={candidates.map((candidate, index) => ({
          key: `${index}`,
          selected: index === chosen,
          onHover: () => previewCandidate(index),
          label: (
            <span className={`cx-row ${styles.candidate}`}>
              <img src={candidate.thumb} alt="" /> 第 {index + 1} 种
            </span>
          ),
          onSelect: () => void chooseCandidate(item, index),
        }))}
      />
    </>
  );
}

async function uploadReference(itemId: string, file: File) {
  const refusal = checkUploadSize(file);
  if (refusal) return toast.warning(refusal);
  try {
    changeItem(itemId, { referenceImage: await storePicture(file) });
  } catch {
    toast.error('参考图读取失败');
  }
}

/** The reference picture for a modified element. */
function Reference({ nodeId, item: { id, referenceImage } }: { nodeId: string; item: ElementEditItem }) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null);
  if (referenceImage)
    return (
      <>
        <ReferenceThumb image={referenceImage} />
        <IconButton
          size="sm"
          label="移除参考图"
          onClick={() => changeItem(id, { referenceImage: undefined })}
        >
          <X size={12} />
        </IconButton>
      </>
    );
  const pickFromLibrary = () =>
    sendWindowEvent('orvex_open_asset_library', { pickFor: 'elementEdit', nodeId, itemId: id });
  return (
    <>
      <IconButton
        size="sm"
        label="添加参考图"
        title="添加参考图"
        onClick={event => setAnchor(anchor ? null : event.currentTarget)}
      >
        <ImagePlus size={14} />
      </IconButton>
      <DropdownMenu
        open={anchor !== null}
        anchorEl={anchor}
        onClose={() => setAnchor(null)}
        aria-label="添加参考图"
        items={[
          {
            key: 'local',
            label: '本地上传',
            onSelect: () => chooseFiles('image/*', ([file]) => void uploadReference(id, file)),
          },
          { key: 'library', label: '资产库', onSelect: pickFromLibrary },
        ]}
      />
    </>
  );
}
