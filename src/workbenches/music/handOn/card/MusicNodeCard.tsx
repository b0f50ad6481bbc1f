import { Disc3, Music } from 'lucide-react';
import type { NodeView } from '@/canvas/nodes/registry/records';
import { sendWindowEvent } from '@/common/windowEvents';
import { promptDesktopOnly } from '@/kit/dialogs/promptDesktopOnly';
import { platformHost } from '@/platform/platformHost';
import { OpenWorkbenchButton } from '@/workbenches/frame/card/WorkbenchCard';
import '../../events';
import { ElapsedClock } from '../../model/ElapsedClock';
import { songStartedAt, songTitle } from '../../model/labels';
import { useMusicSongs } from '../../model/useMusicSongs';
import { MusicCoverArt } from '../cover/MusicCoverArt';
import styles from './card.module.css';

/** The music library on the canvas, and the way into its workbench. */
export function MusicNodeCard({ node: { id } }: { node: NodeView }) {
  const { songs } = useMusicSongs();
  const done = songs.filter(({ status }) => status === 'done');
  const generating = songs.filter(({ status }) => status === 'generating');
  const canOpen = platformHost.capabilities.ffmpeg;
  const open = () =>
    canOpen
      ? sendWindowEvent('orvex_open_music_workbench', { nodeId: id })
      : void promptDesktopOnly('音乐工作台');
  const [latest] = done;
  const [running] = generating;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button below does the same
    <div
      className={styles.card}
      title={canOpen ? '双击打开音乐工作台' : '网页版不支持音乐工作台，双击了解桌面版'}
      onDoubleClick={open}
    >
      <header>
        <span className={styles.badge}>
          <Music size={12} aria-hidden />
          音乐工作台
        </span>
        <small className="cx-fine">{done.length} 首作品</small>
      </header>
      {latest ? (
        <>
          <div className={styles.covers}>
            {[0, 1, 2].map(index => {
              const song = done[index];
              return song ? <MusicCoverArt key={song.id} cover={song.cover} /> : <span key={index} />;
            })}
          </div>
          <p>最近：{songTitle(latest)}</p>
        </>
      ) : (
        <div className={styles.empty}>
          <Disc3 size={28} aria-hidden />
          暂无作品
        </div>
      )}
      {running && (
        <p className={styles.running}>
          <span aria-hidden />
          生成中 <ElapsedClock since={songStartedAt(running)} />
          {generating.length > 1 && ` · 共 ${generating.length} 首`}
        </p>
      )}
      <footer>
        <small className="cx-fine">双击打开</small>
        <OpenWorkbenchButton onOpen={open} />
      </footer>
    </div>
  );
}
