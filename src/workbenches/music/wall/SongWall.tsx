import { LibraryBig, Plus } from 'lucide-react';
import { useMemo } from 'react';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { LibrarySaveProvider } from '../handOn/library/LibrarySaveProvider';
import type { MusicWork } from '../model/musicWork';
import { MusicPlayerBar } from '../player/MusicPlayerBar';
import { playQueue } from '../player/queue';
import type { MusicWorkbenchActions, MusicWorkbenchState } from '../state/musicWorkbench';
import { SongDetailDrawer } from './drawer/SongDetailDrawer';
import { LibraryToolbar } from './LibraryToolbar';
import { countSession, countSongs, filterAndSortSongs } from './songList';
import { WallList } from './WallList';
import styles from './wall.module.css';

interface SongWallProps {
  state: MusicWorkbenchState;
  actions: MusicWorkbenchActions;
  songs: readonly MusicWork[];
  nodeId: string;
  ready: boolean;
  available: boolean;
}

/** The songs, what is known of the chosen one, and what plays. */
export function SongWall({ state, actions, songs, nodeId, ready, available }: SongWallProps) {
  const { page, wallView, sessionIds, libQuery, libFilter, libSort, player } = state;
  const list = useMemo(
    () => filterAndSortSongs(songs, { page, wallView, sessionIds, libQuery, libFilter, libSort }),
    [songs, page, wallView, sessionIds, libQuery, libFilter, libSort],
  );
  const queue = useMemo(() => playQueue(list, songs, player.id), [list, songs, player.id]);
  const isLibrary = page === 'lib';
  return (
    <LibrarySaveProvider>
      <section className={styles.wall} aria-label={isLibrary ? '音乐库' : '最近作品'}>
        <header className={styles.head}>
          <h3>{isLibrary ? '音乐库' : '最近作品'}</h3>
          {!isLibrary && (
            <SegmentedControl
              size="sm"
              aria-label="显示哪些作品"
              value={wallView}
              options={[
                { value: 'session', label: `本次生成 ${countSession(songs, state)}` },
                { value: 'history', label: '历史' },
              ]}
              onChange={actions.setWallView}
            />
          )}
          <span className={styles.count}>共 {countSongs(songs, state)} 首</span>
          {isLibrary ? (
            <Button size="sm" iconLeft={<Plus />} onClick={() => actions.setPage('create')}>
              新建音乐
            </Button>
          ) : (
            <Button
              size="sm"
              variant="ghost"
              iconLeft={<LibraryBig />}
              onClick={() => actions.setPage('lib')}
            >
              在音乐库中管理
            </Button>
          )}
        </header>
        {isLibrary && <LibraryToolbar state={state} actions={actions} songs={songs} />}
        <div className={styles.area}>
          {ready && <WallList state={state} actions={actions} list={list} />}
          <SongDetailDrawer state={state} actions={actions} songs={songs} nodeId={nodeId} />
        </div>
        <MusicPlayerBar
          state={state}
          actions={actions}
          songs={songs}
          queue={queue}
          ready={ready && available}
        />
      </section>
    </LibrarySaveProvider>
  );
}
