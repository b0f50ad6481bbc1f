import { Link2, Link2Off } from 'lucide-react';
import { useState } from 'react';
import { useStore } from 'zustand';
import type { Size } from '@/canvas/model/records';
import { resizeKeepingAspect, resizePercents } from '@/canvas/nodes/editors/sizing/sizes';
import { Chip } from '@/kit/controls/Chip';
import { IconButton } from '@/kit/controls/IconButton';
import { fitOutputSize } from '@/storage/media/output/imagePlan';
import type { EditorSession } from '../editorSession';
import styles from './editor.module.css';
import { Field, Hint } from './paneFields';

interface SideFieldProps {
  label: string;
  value: number;
  onChange(value: number): void;
}

/**
 * A field for one side. The number counts when the field is left, as half a number would resize the other side to
 * nonsense.
 */
function SideField({ label, value, onChange }: SideFieldProps) {
  const [typed, setTyped] = useState<string>();
  function commit() {
    const next = Number(typed);
    if (typed !== undefined && Number.isFinite(next) && next > 0) onChange(next);
    setTyped(undefined);
  }
  return (
    <label className={styles.side}>
      {label}
      <input
        type="number"
        min={1}
        value={typed ?? value}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={commit}
        onKeyDown={event => {
          if (event.key !== 'Enter' && event.key !== 'Escape') return;
          event.stopPropagation();
          event.currentTarget.blur();
        }}
      />
    </label>
  );
}

export function ExportSizePanel({ session }: { session: EditorSession }) {
  const source = useStore(session.state, state => state.sourceSize);
  const exportSize = useStore(session.state, state => state.exportSize);
  const [lock, setLock] = useState(true);
  const current = exportSize ?? source;
  const isEnlarged = current.width > source.width || current.height > source.height;

  function resize(side: Partial<Size>, keepsRatio = lock) {
    const wished = resizeKeepingAspect({ source, current, lock: keepsRatio, ...side });
    const { width, height } = fitOutputSize(wished.width, wished.height);
    session.setExportSize({ width, height });
  }
  const percentOf = (percent: number) => Math.round((source.width * percent) / 100);

  return (
    <>
      <Field title={`导出分辨率 源 ${source.width}×${source.height}`}>
        <div className="cx-row cx-near">
          <SideField label="宽" value={current.width} onChange={width => resize({ width })} />
          <IconButton
            label={lock ? '取消锁定等比' : '锁定等比'}
            title={lock ? '已锁定等比' : '未锁定'}
            active={lock}
            onClick={() => setLock(!lock)}
          >
            {lock ? <Link2 /> : <Link2Off />}
          </IconButton>
          <SideField label="高" value={current.height} onChange={height => resize({ height })} />
        </div>
        <div className={styles.chips}>
          {resizePercents.map(percent => (
            <Chip
              key={percent}
              selected={exportSize?.width === percentOf(percent)}
              onSelect={() => resize({ width: percentOf(percent) }, true)}
            >
              {percent}%
            </Chip>
          ))}
          <Chip selected={!exportSize} onSelect={() => session.setExportSize(null)}>
            原尺寸
          </Chip>
        </div>
      </Field>
      <Hint>
        只改变导出的分辨率，图片和标注不变。裁剪、旋转、镜像、更换底图、撤销或重做后需要重新设置。
        {isEnlarged && ' 放大不会增加细节。'}
      </Hint>
    </>
  );
}
