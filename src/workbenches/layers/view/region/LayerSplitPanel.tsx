import type { CSSProperties } from 'react';
import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { TextArea } from '@/kit/controls/TextArea';
import { toast } from '@/kit/dialogs/toast';
import { useDraft } from '@/kit/drafts';
import { keepInside } from '@/kit/keepInside';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { splitDraft } from '../../requests';
import type { LayerBox } from '../../stack/records';
import { SplitPrice } from '../SplitPrice';
import styles from './region.module.css';
import { dropRegions, exitRegionTool, layerSplitRegionStore } from './regions';

/** The CSS that lets a part of a picture fill its frame. */
const cropStyle = ([x1, y1, x2, y2]: LayerBox): CSSProperties => ({
  width: `${100 / (x2 - x1)}%`,
  height: `${100 / (y2 - y1)}%`,
  left: `${(-100 * x1) / (x2 - x1)}%`,
  top: `${(-100 * y1) / (y2 - y1)}%`,
});

/** Focuses the field with the cursor behind its text. */
function goOnWriting(field: HTMLTextAreaElement | null) {
  field?.focus({ preventScroll: true });
  field?.setSelectionRange(field.value.length, field.value.length);
}

interface LayerSplitPanelProps {
  nodeId: string;
  imageUrl: string | undefined;
  thumbnail: string | undefined;
}

/** Asks which things to split out, in words, and shows the price. */
export function LayerSplitPanel({ nodeId, imageUrl, thumbnail }: LayerSplitPanelProps) {
  const regions = layerSplitRegionStore(state => state.regions);
  const [words, setWords, settle] = useDraft(`${splitDraft(nodeId)}/words`, '');
  const src = useDisplayMediaUrl(thumbnail || imageUrl);

  function submit() {
    if (!imageUrl) return toast.error('该节点没有可分层的图片');
    const prompt = words.trim();
    sendWindowEvent('orvex_layer_split_request', {
      nodeId,
      imageUrl,
      ...(regions.length > 0 && { regions: [...regions] }),
      ...(prompt && { prompt }),
    });
    exitRegionTool();
  }

  return (
    <section
      aria-label="图层分离"
      className={styles.panel}
      onPointerDown={keepInside}
      onKeyDown={event => event.key === 'Escape' || keepInside(event)}
    >
      <h2 className="cx-title">图层分离</h2>
      <div className={`cx-stack ${styles.input}`}>
        <TextArea
          ref={goOnWriting}
          rows={2}
          aria-label="拆分描述"
          placeholder="描述或框选希望拆分的图层，留空将自动识别并拆分"
          value={words}
          onChange={setWords}
        />
        {/* Below the field, which so stays under the hand. */}
        {regions.length > 0 && (
          <ul className="cx-wrap cx-near">
            {regions.map((region, index) => (
              <li key={index}>
                <span className={styles.crop}>
                  {src && <img alt="" src={src} style={cropStyle(region)} />}
                </span>
                选区 {index + 1}
              </li>
            ))}
          </ul>
        )}
      </div>
      <footer>
        <Button
          size="sm"
          variant="ghost"
          onClick={() => {
            settle();
            dropRegions();
          }}
        >
          取消
        </Button>
        <SplitPrice boxes={regions.length || 1} />
        <Button size="sm" onClick={submit}>
          拆分
        </Button>
      </footer>
    </section>
  );
}
