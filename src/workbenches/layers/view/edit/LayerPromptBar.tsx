import { SendHorizontal } from 'lucide-react';
import { useOpenNode } from '@/canvas/model/hooks';
import { isContent } from '@/canvas/model/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { useDraft } from '@/kit/drafts';
import { isComposingKey } from '@/kit/keys';
import { useImageToolQuote } from '../../../pictureRuns/useImageToolQuote';
import { editDraft } from '../../requests';
import { pricedSplitModelId, readLayerSplitSize } from '../../split/channel';
import type { Layer } from '../../stack/records';
import { isBackgroundLayer } from '../../stack/stack';
import { findPainting } from '../../work/layerEdit';
import type { LayerHolder } from '../holder';
import { openLayerTool } from '../selection';
import styles from './layerTools.module.css';
import { useDismiss } from './useDismiss';

interface LayerPromptBarProps {
  holder: LayerHolder;
  mode: 'repaint' | 'retext';
  layer: Layer;
}

/** The price of an edit. A layer that doesn't fill the picture takes two requests: it is painted, and then cut out. */
function Price({ layer, isPainted }: { layer: Layer; isPainted: boolean }) {
  const modelId = pricedSplitModelId();
  const resolution = readLayerSplitSize();
  const quote = useImageToolQuote({
    image: layer.image,
    modelId,
    imageSize: resolution,
    imageCount: 1,
    runs: isBackgroundLayer(layer) || isPainted ? 1 : 2,
  });
  return <PriceTag modelId={modelId} taskType="IMG2IMG" resolution={resolution} {...quote} />;
}

/** Asks how a layer should be painted anew, or for its new words. */
export function LayerPromptBar({ holder: { nodeId }, mode, layer }: LayerPromptBarProps) {
  const isRetext = mode === 'retext';
  const node = useOpenNode(nodeId);
  const painting = findPainting(node && isContent(node) ? node.data : undefined, layer, mode);
  const [words, setWords] = useDraft(
    editDraft({ nodeId, layerId: layer.id, kind: mode }),
    painting?.words ?? (isRetext ? (layer.text?.content ?? layer.sourceText ?? '') : ''),
  );
  const isPainted = painting?.words === words.trim();
  const hint = isRetext ? '整层替换为新文字，原有内容将被移除。' : '只重绘这一层，其他图层不变。';
  const panel = useDismiss();
  function submit() {
    const text = words.trim();
    if (!text) return;
    const wish = isRetext ? { text } : { prompt: text };
    sendWindowEvent('orvex_layer_edit_request', { nodeId, layerId: layer.id, kind: mode, ...wish });
    openLayerTool();
  }
  return (
    <div ref={panel} role="dialog" aria-label={isRetext ? '改文字' : '图层重绘'} className={styles.panel}>
      <div className={`cx-row ${styles.row}`}>
        <TextField
          autoFocus
          aria-label={isRetext ? '新文字' : '重绘描述'}
          placeholder={isRetext ? '输入新文字' : '想把这一层改成什么样？'}
          value={words}
          onChange={setWords}
          onKeyDown={event => {
            if (event.key === 'Enter' && !event.shiftKey && !isComposingKey(event)) submit();
          }}
        />
        <Button size="sm" iconLeft={<SendHorizontal />} disabled={!words.trim()} onClick={submit}>
          提交
        </Button>
      </div>
      <div className={`cx-row ${styles.row}`}>
        <p className="cx-fine">{isPainted ? '重绘已完成，还需要抠图。提交后会继续。' : hint}</p>
        <Price layer={layer} isPainted={isPainted} />
      </div>
    </div>
  );
}
