import { AudioLines, VolumeOff } from 'lucide-react';
import { useState } from 'react';
import { Notice } from '../body/placeholders';
import styles from './players.module.css';

export function AudioPlayer({ src, title = '音频' }: { src: string; title?: string }) {
  const [failedSrc, setFailedSrc] = useState<string>();
  if (failedSrc === src)
    return <Notice Icon={VolumeOff} title="音频无法播放" hint="文件可能已损坏，请重新导入" />;
  return (
    <Notice Icon={AudioLines} title={title}>
      {/* biome-ignore lint/a11y/useMediaCaption: the user's own sound has none */}
      <audio
        className={styles.audio}
        src={src}
        preload="metadata"
        controls
        onError={() => setFailedSrc(src)}
      />
    </Notice>
  );
}
