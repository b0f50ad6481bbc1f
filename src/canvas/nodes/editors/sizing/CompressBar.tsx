/*
 * Lets the user pick a JPEG quality and shows the size of the result beside that of the source. A
 * slider move clears the old figure, and once the quality has rested, the edit is rendered to
 * learn its size.
 */
import { useEffect, useEffectEvent } from 'react';
import { formatBytes } from '@/common/formatBytes';
import { Slider } from '@/kit/controls/Slider';
import { BarSeparator, BarText } from '../../toolbar/barPieces';
import { EditorBar } from '../EditorBar';
import type { ImageEditApi } from '../editApi';
import { renderEdit } from '../renderEdit';
import styles from './sizing.module.css';

/** The slider must have come to rest: each figure costs a whole encoding. */
const restMs = 200;

const help =
  'JPEG 质量越低文件越小、细节损失越多；尺寸不变（长边超过 8192 的会等比缩到 8192）。透明背景会变成白色';

/**
 * Null means still being found out, 'unknown' that it could not be.
 */
function bytesText(what: string, bytes: number | 'unknown' | null, whileUnknown: string) {
  if (bytes === null) return whileUnknown;
  return bytes === 'unknown' ? `${what}大小未知` : `${what} ${formatBytes(bytes)}`;
}

export function CompressBar({ api }: { api: ImageEditApi }) {
  const { quality, sourceBytes, compressedBytes } = api;
  // An effect event reads the latest api without making the effect run again whenever the api
  // changes.
  const measure = useEffectEvent(async (measured: number) => {
    const bytes = await renderEdit(api).then(
      ({ size }) => size,
      () => 'unknown' as const,
    );
    // The quality may have moved on during the encoding; a late figure for the old one is dropped.
    api.change(now => (now.quality === measured ? { compressedBytes: bytes } : {}));
  });
  // A change within 200 ms clears the timer, so only the last quality gets measured.
  useEffect(() => {
    const timer = setTimeout(() => measure(quality), restMs);
    return () => clearTimeout(timer);
  }, [quality]);

  const isNoSmaller =
    typeof sourceBytes === 'number' && typeof compressedBytes === 'number' && compressedBytes >= sourceBytes;
  return (
    <EditorBar api={api} title="压缩" note={isNoSmaller && '没有变小，请调低质量'}>
      <BarText>{bytesText('原图', sourceBytes, '读取中…')}</BarText>
      <BarSeparator />
      <Slider
        className={styles.quality}
        label="质量"
        help={help}
        min={10}
        max={100}
        step={1}
        value={quality}
        onChange={next => next !== quality && api.change({ quality: next, compressedBytes: null })}
      />
      <BarSeparator />
      <output className={styles.result}>{bytesText('压缩后', compressedBytes, '计算中…')}</output>
    </EditorBar>
  );
}
