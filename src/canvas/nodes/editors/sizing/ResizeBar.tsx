/*
 * Sets the output size of a picture by width, by height or by a percentage of the source. Fields
 * and percent buttons all go through one function, which works out the other side, fits the result
 * to the limit and stores it as the target. Until the source size is known, these controls are
 * disabled.
 */
import { Link2, Link2Off } from 'lucide-react';
import type { Size } from '@/canvas/model/records';
import { fitOutputSize } from '@/storage/media/output/imagePlan';
import { BarSeparator, BarText, NodeToolbarButton } from '../../toolbar/barPieces';
import { CountField } from '../../toolbar/CountField';
import { EditorBar } from '../EditorBar';
import type { ImageEditApi } from '../editApi';
import { resizeKeepingAspect, resizePercents } from './sizes';

const longestSide = 8192;

export function ResizeBar({ api }: { api: ImageEditApi }) {
  const { sourceSize: source, targetSize: target, lockRatio } = api;
  // With no source yet, this compares undefined with a number and is false.
  const isUnchanged = source?.width === target.width && source.height === target.height;
  const isEnlarged = source && (target.width > source.width || target.height > source.height);
  // Only picks the wording of the note on an enlarged picture.
  const isAtLimit = Math.max(target.width, target.height) === longestSide;

  // The percent buttons pass true for the lock, so 50% halves both sides even when the ratio is
  // unlocked.
  function resize(side: Partial<Size>, lock = lockRatio) {
    if (!source) return;
    // Proportions come first, the limit second: for a source of 1000×2000, a locked width of 8000
    // asks for a height of 16000, which only the fit afterwards can bring within 8192.
    const wished = resizeKeepingAspect({ source, current: target, lock, ...side });
    const { width, height } = fitOutputSize(wished.width, wished.height, longestSide);
    api.change({ targetSize: { width, height } });
  }

  return (
    <EditorBar
      api={api}
      title="尺寸"
      nothingToSave={isUnchanged && '尺寸未变'}
      note={isEnlarged && (isAtLimit ? '已达上限 8192，放大为插值' : '放大为插值，非 AI 超分')}
    >
      <BarText>{source ? `源 ${source.width}×${source.height}` : '读取中…'}</BarText>
      <BarSeparator />
      <BarText>宽</BarText>
      <CountField
        label="宽"
        max={longestSide}
        disabled={!source}
        value={target.width}
        onChange={width => resize({ width })}
      />
      <NodeToolbarButton
        icon={lockRatio ? Link2 : Link2Off}
        name={lockRatio ? '取消锁定等比' : '锁定等比'}
        tip={lockRatio ? '已锁定等比：改一边另一边跟着变' : '未锁定：宽高各自独立'}
        active={lockRatio}
        onClick={() => api.change({ lockRatio: !lockRatio })}
      />
      <BarText>高</BarText>
      <CountField
        label="高"
        max={longestSide}
        disabled={!source}
        value={target.height}
        onChange={height => resize({ height })}
      />
      <BarSeparator />
      {resizePercents.map(percent => (
        <NodeToolbarButton
          key={percent}
          name={`${percent}%`}
          label={`${percent}%`}
          disabled={!source}
          onClick={() => source && resize({ width: (source.width * percent) / 100 }, true)}
        />
      ))}
    </EditorBar>
  );
}
