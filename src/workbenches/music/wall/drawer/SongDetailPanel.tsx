import {
  Download,
  FolderPlus,
  Pause,
  Pencil,
  PencilLine,
  Play,
  SquarePlus,
  WandSparkles,
} from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { MusicCoverArt } from '../../handOn/cover/MusicCoverArt';
import { downloadSong } from '../../handOn/export/saveSongAs';
import { useSongLibrarySave } from '../../handOn/library/LibrarySaveProvider';
import { SongStemsSection } from '../../handOn/stems/SongStemsSection';
import { engineName } from '../../model/engines';
import { formatSongTime, kindLabel, songAudioExtension, songTitle } from '../../model/labels';
import type { MusicWork } from '../../model/musicWork';
import { SongMoreButton } from '../actions/SongMoreButton';
import { DetailSection, PromptSection } from './DetailSection';
import styles from './drawer.module.css';
import { styleTags } from './jobSteps';
import { LyricsView } from './LyricsView';
import { RemixSourceLine } from './RemixSourceLine';
import type { PanelProps } from './SongDetailDrawer';
import { SongTitleEditor } from './SongTitleEditor';

export function SongDetailPanel({ song, state, actions, nodeId }: PanelProps) {
  const { id, bpm } = song;
  const isPlaying = state.player.id === id && state.player.playing;
  const playLabel = isPlaying ? '暂停' : '播放';
  const tags = styleTags(song.style);
  const facts = [engineName(song.engine), formatSongTime(song.durationSec), bpm && `${Math.round(bpm)} BPM`];
  return (
    <>
      <div className={styles.cover}>
        <MusicCoverArt cover={song.cover} />
        <span className={styles.kind}>{kindLabel(song.kind)}</span>
        <button
          type="button"
          aria-label={playLabel}
          title={playLabel}
          disabled={!song.audio}
          onClick={() => (isPlaying ? actions.setPlaying(false) : actions.play(id))}
        >
          {isPlaying ? <Pause size={24} aria-hidden /> : <Play size={24} aria-hidden />}
        </button>
      </div>
      <Title song={song} state={state} actions={actions} />
      <p className={styles.meta}>{facts.filter(Boolean).join(' · ')}</p>
      {tags.length > 0 && (
        <div className="cx-row cx-wrap">
          {tags.map((tag, index) => (
            <span key={index} className={styles.tag}>
              {tag}
            </span>
          ))}
        </div>
      )}
      <Actions song={song} actions={actions} />
      {song.remix && <RemixSourceLine remix={song.remix} />}
      {song.tempoFailed && <p className={styles.note}>变速未完成，已保留原速版本</p>}
      <PromptSection prompt={song.prompt} />
      <LyricsSection song={song} />
      <SongStemsSection record={song} nodeId={nodeId} />
    </>
  );
}

function Title({ song, state, actions }: Omit<PanelProps, 'nodeId'>) {
  if (state.renamingId === song.id) return <SongTitleEditor song={song} actions={actions} />;
  const rename = () => actions.startRename(song.id);
  return (
    <div className={`cx-row cx-near ${styles.title}`}>
      <Tooltip content="点击修改歌名">
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the button beside it takes keys. */}
        <h4 onClick={rename}>{songTitle(song)}</h4>
      </Tooltip>
      <IconButton label="修改歌名" size="sm" onClick={rename}>
        <Pencil />
      </IconButton>
    </div>
  );
}

function Actions({ song, actions }: Pick<PanelProps, 'song' | 'actions'>) {
  const saveToLibrary = useSongLibrarySave(song);
  return (
    <div className="cx-row cx-wrap">
      <Button iconLeft={<SquarePlus />} onClick={() => actions.openModal({ kind: 'insert', id: song.id })}>
        插入画布
      </Button>
      <DownloadButton song={song} />
      <Tooltip content="重新编辑">
        <IconButton label="重新编辑" onClick={() => actions.reEdit(song)}>
          <PencilLine />
        </IconButton>
      </Tooltip>
      <SongMoreButton song={song} actions={actions} />
      <Button variant="secondary" iconLeft={<WandSparkles />} onClick={() => actions.remixFrom(song.id)}>
        改编此曲
      </Button>
      {saveToLibrary && (
        <Button variant="secondary" iconLeft={<FolderPlus />} onClick={saveToLibrary}>
          存入资产库
        </Button>
      )}
    </div>
  );
}

function DownloadButton({ song }: { song: MusicWork }) {
  const { button, popover } = usePopoverButton('menu');
  const [isBusy, setBusy] = useState(false);
  const extension = song.audio ? songAudioExtension(song.audio) : 'mp3';
  async function save(kind: 'audio' | 'video') {
    setBusy(true);
    await downloadSong(song, kind);
    setBusy(false);
  }
  return (
    <>
      <Button {...button} variant="secondary" iconLeft={<Download />} loading={isBusy}>
        下载
      </Button>
      <DropdownMenu
        {...popover}
        items={[
          {
            key: 'audio',
            label: `下载音频（${extension.toUpperCase()}）`,
            onSelect: () => void save('audio'),
          },
          { key: 'video', label: '下载视频（MP4）', onSelect: () => void save('video') },
        ]}
      />
    </>
  );
}

function LyricsSection({ song: { lyrics, instrumental } }: { song: MusicWork }) {
  const text = lyrics.trim();
  if (instrumental || !text) {
    return (
      <DetailSection title="歌词">
        <p className={styles.meta}>{instrumental ? '纯音乐作品，不含歌词。' : '暂无歌词。'}</p>
      </DetailSection>
    );
  }
  return (
    <DetailSection title="歌词" copy={{ text, done: '已复制歌词' }}>
      <LyricsView lyrics={text} />
    </DetailSection>
  );
}
