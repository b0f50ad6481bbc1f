import { SendHorizontal } from 'lucide-react';
import { useState } from 'react';
import { nodesNeighbours } from '@/canvas/nodes/neighbours';
import { PriceTag } from '@/generation/prices/view/PriceTag';
import { Button } from '@/kit/controls/Button';
import { TextField } from '@/kit/controls/TextField';
import { isComposingKey } from '@/kit/keys';
import { useImageToolQuote } from '../../../imageTools/useImageToolQuote';
import type { Layer } from '../../stack/records';
import { isBackgroundLayer } from '../../stack/stack';
import styles from './layerTools.module.css';
import { useDismiss } from './useDismiss';

interface LayerPromptBarProps {
  mode: 'repaint' | 'retext';
  layer: Layer;
  onSubmit(words: string): void;
  onClose(): void;
}

/** A layer that doesn't fill the picture is painted first, and then cut out: two requests. */
function Price({ layer }: { layer: Layer }) {
  const { layerSplit } = nodesNeighbours;
  const modelId = layerSplit?.modelId() ?? '';
  const resolution = layerSplit?.readResolution();
  const quote = useImageToolQuote({
    image: layer.image,
    modelId,
    imageSize: resolution,
    imageCount: 1,
    runs: isBackgroundLayer(layer) ? 1 : 2,
  });
  return <PriceTag modelId={modelId} taskType="IMG2IMG" resolution={resolution} {...quote} />;
}

/** Asks how a layer should be painted anew, or for its new words. */
export function LayerPromptBar({ mode, layer, onSubmit, onClose }: LayerPromptBarProps) {
  const isRetext = mode === 'retext';
  const [words, setWords] = useState(isRetext ? (layer.text?.content ?? layer.sourceText ?? '') : '');
  const panel = useDismiss(onClose);
  const submit = () => words.trim() && onSubmit(words.trim());
  return (
    <div ref={panel} role="dialog" aria-label={isRetext ? '改文字' : '图层重绘'} className={styles.panel}>
      <div className={styles.row}>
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
      <div className={styles.row}>
        <p>{isRetext ? '整层替换为新文字，原有内容将被移除。' : '只重绘这一层，其他图层不变。'}</p>
        <Price layer={layer} />
      </div>
    </div>
  );
}
