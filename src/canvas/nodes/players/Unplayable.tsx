import { type LucideIcon, VideoOff } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { Notice } from '../body/placeholders';
import { canMakePlayable, makePlayable } from './makePlayable';

/** Takes the place of a player whose film the browser can't decode: to load it again wouldn't help. */
export function UnknownCodec({ nodeId, videoUrl }: { nodeId: string; videoUrl: string | undefined }) {
  const canConvert = canMakePlayable() && videoUrl;
  return (
    <Notice
      Icon={VideoOff}
      title="无法播放这种视频编码"
      hint={
        canConvert
          ? 'HEVC、ProRes 等编码不受支持，可以转成 H.264 MP4'
          : 'HEVC、ProRes 等编码不受支持，请转成 H.264 MP4 后重新导入'
      }
    >
      {canConvert && (
        <Button variant="secondary" size="sm" onClick={() => makePlayable(nodeId, videoUrl)}>
          转成 H.264
        </Button>
      )}
    </Notice>
  );
}

/** Takes the place of a player whose medium failed for good. */
export function Unplayable({ onReload, ...notice }: { Icon: LucideIcon; title: string; onReload(): void }) {
  return (
    <Notice {...notice} hint="文件可能已损坏、被移走，或格式不受支持">
      <Button variant="secondary" size="sm" onClick={onReload}>
        重新加载
      </Button>
    </Notice>
  );
}
