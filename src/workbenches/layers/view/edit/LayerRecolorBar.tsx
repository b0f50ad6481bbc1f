import { useEffect, useRef, useState } from 'react';
import { createLog } from '@/common/log';
import { Button } from '@/kit/controls/Button';
import { Slider } from '@/kit/controls/Slider';
import { getImageNaturalSize } from '@/storage/media/naturalSize';
import { fitOutputSize } from '@/storage/media/output/imagePlan';
import type { RgbaPixels } from '@/storage/media/pixels/masks';
import { readImagePixels } from '@/storage/media/pixels/readPixels';
import type { Layer } from '../../stack/records';
import { applyRecolor } from '../actions/bitmaps';
import type { RecolorOptions } from '../actions/recolor';
import { runPixelChange } from '../actions/runPixelChange';
import type { LayerHolder } from '../holder';
import { dropLayerPreview, showLayerPreview } from '../previews';
import { openLayerTool } from '../selection';
import styles from './layerTools.module.css';
import { useDismiss } from './useDismiss';

const log = createLog('layerSplit');

const previewEdge = 1024;
const settleMs = 80;

/** The last chosen colour, with which the bar opens next time. */
let lastColor = '';

async function readSmall(image: string): Promise<RgbaPixels> {
  const size = await getImageNaturalSize(image);
  return readImagePixels(image, size && fitOutputSize(size.width, size.height, previewEdge));
}

/** Shows the recoloured layer on the canvas while the user still chooses. */
function usePreview(nodeId: string, layerId: string, image: string, { color, strength }: RecolorOptions) {
  const source = useRef<{ image: string; pixels: Promise<RgbaPixels> }>(undefined);
  useEffect(() => {
    if (!color) return;
    const current = new AbortController();
    const { signal } = current;
    async function show() {
      if (source.current?.image !== image) source.current = { image, pixels: readSmall(image) };
      const pixels = await source.current.pixels;
      const picture = await runPixelChange(pixels, { kind: 'recolor', color, strength }, { signal });
      if (!signal.aborted) showLayerPreview(nodeId, layerId, picture);
    }
    const timer = setTimeout(
      () => show().catch(error => signal.aborted || log.warn('换颜色预览失败:', error)),
      settleMs,
    );
    return () => {
      clearTimeout(timer);
      current.abort();
    };
  }, [nodeId, layerId, image, color, strength]);
  useEffect(() => () => dropLayerPreview(nodeId, layerId), [nodeId, layerId]);
}

const close = () => openLayerTool();

export function LayerRecolorBar({ holder, layer }: { holder: LayerHolder; layer: Layer }) {
  const [color, setColor] = useState(lastColor);
  const [strength, setStrength] = useState(0);
  const [isApplying, setApplying] = useState(false);
  const panel = useDismiss(() => isApplying || close());
  const options = { color, strength: strength / 100 };
  usePreview(holder.nodeId, layer.id, layer.image, options);

  async function apply() {
    setApplying(true);
    await applyRecolor(holder, layer.id, options);
    close();
  }

  return (
    <div ref={panel} role="dialog" aria-label="换颜色" className={styles.panel}>
      <div className={`cx-row ${styles.row}`}>
        <input
          // biome-ignore lint/a11y/noAutofocus: the user has just asked for a colour
          autoFocus
          type="color"
          aria-label="选择颜色"
          title="选择目标颜色"
          className={styles.swatch}
          data-empty={!color || undefined}
          value={color || '#7f7f7e'}
          onChange={({ target }) => {
            lastColor = target.value;
            setColor(target.value);
          }}
        />
        <Slider
          label="强度"
          help="调高后，白色、灰色、黑色部分也会跟着变色"
          className={styles.slider}
          min={0}
          max={100}
          step={1}
          showValue={false}
          disabled={!color}
          value={strength}
          onChange={setStrength}
        />
      </div>
      <div className={`cx-row ${styles.row}`}>
        <p className="cx-fine">
          {color ? '只改颜色、保留明暗；白、灰、黑默认基本不变，可调高强度。' : '先点左侧色块选颜色'}
        </p>
        <Button size="sm" variant="ghost" disabled={isApplying} onClick={close}>
          取消
        </Button>
        <Button size="sm" loading={isApplying} disabled={!color} onClick={() => void apply()}>
          应用
        </Button>
      </div>
    </div>
  );
}
