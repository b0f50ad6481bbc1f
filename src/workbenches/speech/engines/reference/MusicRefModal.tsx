import { useState } from 'react';
import { formatPlayTime } from '@/canvas/nodes/players/waveBars';
import { containsQuery } from '@/common/texts';
import { Button } from '@/kit/controls/Button';
import { SearchInput } from '@/kit/controls/SearchInput';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { useMusicSongs } from '../../../music/model/useMusicSongs';
import styles from './reference.module.css';
import { mostSeconds } from './references';

export interface ReferenceSong {
  id: string;
  title: string;
  url: string;
  durationSec?: number;
}

interface MusicRefModalProps {
  onClose(): void;
  onPick(song: ReferenceSong): void;
}

/** Takes a finished song as a reference. It starts anew each time it is rendered. */
export function MusicRefModal({ onClose, onPick }: MusicRefModalProps) {
  const { songs: records, ready, available } = useMusicSongs();
  const [search, setSearch] = useState('');
  const songs = records.flatMap(({ id, title, status, audio, durationSec = 0 }): ReferenceSong[] =>
    status === 'done' && audio
      ? [{ id, title, url: audio.assetUrl, ...(durationSec > 0 && { durationSec }) }]
      : [],
  );
  const shown = songs.filter(({ title }) => containsQuery([title], search));

  return (
    <Modal sub open onClose={onClose} title="从音乐库选择" width={560} initialFocus="input">
      <div className="cx-column">
        <small>参考音频最长 {mostSeconds} 秒，超出时长的作品不可选用</small>
        <SearchInput aria-label="搜索作品" value={search} onChange={setSearch} placeholder="搜索歌名" />
        {!ready && (
          <div>
            <Spinner /> 正在读取音乐库
          </div>
        )}
        {ready && songs.length === 0 && (
          <EmptyState
            size="sm"
            {...(available
              ? { title: '音乐库中暂无可用作品', hint: '在音乐工作台生成完成的作品会显示在这里' }
              : { title: '音乐库读取失败', hint: '请关闭后重新打开；如仍失败，请重启应用后重试' })}
          />
        )}
        {songs.length > 0 && shown.length === 0 && (
          <EmptyState size="sm" title="没有匹配的作品" hint="请尝试其他歌名关键词" />
        )}
        <ul className={styles.rows}>
          {shown.map(song => {
            const isTooLong = (song.durationSec ?? 0) > mostSeconds;
            const length = song.durationSec ? formatPlayTime(song.durationSec) : '';
            return (
              <li key={song.id} className={styles.item} aria-disabled={isTooLong}>
                <span className={styles.name}>{song.title}</span>
                <small>{isTooLong ? `${length} · 超过 ${mostSeconds} 秒，不能作为参考音频` : length}</small>
                {!isTooLong && (
                  <Button
                    size="sm"
                    variant="secondary"
                    onClick={() => {
                      onClose();
                      onPick(song);
                    }}
                  >
                    使用
                  </Button>
                )}
              </li>
            );
          })}
        </ul>
      </div>
    </Modal>
  );
}
