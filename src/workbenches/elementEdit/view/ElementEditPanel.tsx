import { Pencil, Shapes, Trash2 } from 'lucide-react';
import { useEffect, useMemo } from 'react';
import { shownImageOf } from '@/canvas/model/nodeContent';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { listImg2ImgModelGroups } from '@/generation/catalogue/groups/imageModelLists';
import { ChannelPicker } from '@/generation/panels/ChannelPicker';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { TogglePill } from '@/kit/controls/TogglePill';
import { keepInside } from '@/kit/keepInside';
import { resolveModelRoute } from '@/models/definitions/modelRoutes';
import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';
import { useImageToolQuote } from '../../pictureRuns/useImageToolQuote';
import { type ElementEditItem, readElementEditState } from '../items';
import { buildAnnotatedEditPrompt, validateElementEditItems } from '../sending/prompts';
import {
  cancelEdit,
  chooseModel,
  drawStrokes,
  editSessionStore,
  generate,
  removeItem,
  selectItem,
} from '../session/session';
import styles from './elementEdit.module.css';
import { ReferenceThumb } from './ReferenceThumb';

function summaryOf({ action, prompt = '', target }: ElementEditItem): string {
  if (action === 'modify') return prompt.trim() || '还没写要改成什么样';
  return [target ? '移到新位置' : '还没拖到目标位置', prompt.trim()].filter(Boolean).join('，');
}

/** Lists the changes to the picture above, with their price. */
export function ElementEditPanel({ node }: { node: NodeView }) {
  usePanelTracking('tool.element-edit');
  const session = editSessionStore(state => state.session);
  const groups = useMemo(listImg2ImgModelGroups, []);
  const { items: all, modelId } = readElementEditState(node.data);
  const items = all.filter(({ id }) => id !== session?.newItemId);
  const check = validateElementEditItems(items);

  const firstModelId = groups.flatMap(({ options }) => options)[0]?.id;
  useEffect(() => {
    if (!modelId && firstModelId) chooseModel(node.id, firstModelId);
  }, [node.id, modelId, firstModelId]);

  const { quote, quoteHold } = useImageToolQuote({
    image: shownImageOf(node.data),
    modelId,
    imageCount: 1 + buildAnnotatedEditPrompt(items).referenceImages.length,
  });

  return (
    <section
      aria-label="编辑内容"
      className={`cx-panel nodrag nopan nowheel ${styles.panel}`}
      onPointerDown={keepInside}
      onClick={keepInside}
      onDoubleClick={keepInside}
      onKeyDown={keepInside}
    >
      <header className="cx-row">
        <Shapes size={16} aria-hidden />
        <strong>编辑内容</strong>
        <span>{items.length > 0 ? `${items.length} 处` : '待添加'}</span>
        <TogglePill
          active={session?.drawsStrokes ?? false}
          title="打开后，在图上拖动会圈出一块形状"
          onClick={() => drawStrokes(!session?.drawsStrokes)}
        >
          涂抹
        </TogglePill>
      </header>
      {items.length === 0 ? (
        <p>
          {session?.pendingInput ? '正在识别…' : '在上面的图片里点一下、拖个框，或涂一道，选中你要改的东西。'}
        </p>
      ) : (
        <ol>
          {items.map((item, index) => (
            <ItemRow
              key={item.id}
              item={item}
              number={index + 1}
              isActive={session?.activeItemId === item.id}
            />
          ))}
        </ol>
      )}
      <footer className="cx-row">
        <ChannelPicker
          groups={groups}
          value={modelId}
          onChange={id => chooseModel(node.id, id)}
          className={styles.channel}
        />
        {modelId && (
          <PriceTag
            modelId={modelId}
            altModelId={resolveModelRoute(modelId).apiModelId}
            taskType="IMG2IMG"
            resolution="1K"
            label="预估价格"
            quote={quote}
            quoteHold={quoteHold}
          />
        )}
        {/* Changes that are being sent can't be cancelled. */}
        <Button variant="secondary" size="sm" disabled={session?.isSubmitting} onClick={cancelEdit}>
          取消
        </Button>
        <Button
          generates
          size="sm"
          loading={session?.isSubmitting}
          disabled={!check.ok}
          title={check.ok ? '所有编辑一次生成，按 1 次计费' : check.message}
          onClick={() => void generate()}
        >
          生成
        </Button>
      </footer>
    </section>
  );
}

function ItemRow({ item, number, isActive }: { item: ElementEditItem; number: number; isActive: boolean }) {
  return (
    <li className="cx-row" data-active={isActive || undefined}>
      <button type="button" className={styles.row} onClick={() => selectItem(item.id)}>
        <span className={styles.number}>{number}</span>
        <strong>{item.name}</strong>
        <span className={styles.summary}>{summaryOf(item)}</span>
      </button>
      {item.referenceImage && <ReferenceThumb image={item.referenceImage} />}
      <IconButton size="sm" label="修改这处编辑" onClick={() => selectItem(item.id)}>
        <Pencil size={14} />
      </IconButton>
      <IconButton size="sm" label="删除这处编辑" onClick={() => removeItem(item.id)}>
        <Trash2 size={14} />
      </IconButton>
    </li>
  );
}
