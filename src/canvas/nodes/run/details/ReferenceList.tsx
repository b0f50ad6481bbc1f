import { Film, Music } from 'lucide-react';
import { useState } from 'react';
import { readableFileName } from '@/storage/media/download/fileNames';
import { useResolvedMedia } from '../../body/media/useResolvedMedia';
import { useHoverPreview } from '../../players/useHoverPreview';
import type { RunRecord } from '../runFacts';
import styles from './details.module.css';
import { referenceLabel, type UsedReferences } from './usedReferences';

/** A small copy of any stored picture; an empty box of the same size while there is none. */
export function ReferenceThumb({ src }: { src: string }) {
  const { resolvedImage } = useResolvedMedia({ image: src });
  const [failed, setFailed] = useState<string>();
  const shown = resolvedImage === failed ? undefined : resolvedImage;
  const { hoverProps, preview } = useHoverPreview(shown);
  return (
    <span className={styles.thumb} {...hoverProps}>
      {shown && <img src={shown} alt="" draggable={false} onError={() => setFailed(shown)} />}
      {preview}
    </span>
  );
}

export function ReferenceList({ run, used }: { run: RunRecord; used: UsedReferences }) {
  const pictures = used.refImages.map((url, index) => ({ url, label: referenceLabel(run, index) }));
  if (pictures.length === 0 && run.refImage) pictures.push({ url: run.refImage, label: '参考图' });
  const clips = (urls: string[], word: string, Icon: typeof Film) =>
    urls.map((url, index) => ({
      label: readableFileName(url) ?? `${word} ${index + 1}`,
      face: (
        <span className={styles.thumb}>
          <Icon size={18} aria-hidden />
        </span>
      ),
    }));
  const items = [
    ...pictures.map(({ url, label }) => ({ label, face: <ReferenceThumb src={url} /> })),
    ...clips(used.refVideos, '参考视频', Film),
    ...clips(used.refAudios, '参考音频', Music),
  ];
  if (items.length === 0) return null;
  return (
    <ul className={styles.references} aria-label="参考素材">
      {items.map(({ label, face }, index) => (
        <li key={index}>
          {face}
          <small title={label}>{label}</small>
        </li>
      ))}
    </ul>
  );
}
