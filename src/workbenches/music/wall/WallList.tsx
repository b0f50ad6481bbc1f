import { useVirtualizer } from '@tanstack/react-virtual';
import { Music } from 'lucide-react';
import { type ReactNode, useRef } from 'react';
import { Button } from '@/kit/controls/Button';
import { EmptyState } from '@/kit/status/EmptyState';
import type { MusicWork } from '../model/musicWork';
import type { MusicWorkbenchActions, MusicWorkbenchState } from '../state/musicWorkbench';
import { DoneSongRow } from './rows/DoneSongRow';
import { FailedSongRow } from './rows/FailedSongRow';
import { GeneratingSongRow } from './rows/GeneratingSongRow';
import styles from './wall.module.css';

interface WallListProps {
  state: MusicWorkbenchState;
  actions: MusicWorkbenchActions;
  list: readonly MusicWork[];
}

const rows = { generating: GeneratingSongRow, failed: FailedSongRow, done: DoneSongRow };
const estimatedHeights = { generating: 68, failed: 152, done: 68 };

export function WallList({ state, actions, list }: WallListProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const virtual = useVirtualizer({
    count: list.length,
    getScrollElement: () => scroller.current,
    getItemKey: index => list[index]?.id ?? index,
    estimateSize: index => estimatedHeights[list[index]?.status ?? 'done'],
    gap: 4,
    overscan: 4,
  });
  const { selectedId, player } = state;
  return (
    <>
      {list.length === 0 && <WallEmptyState state={state} actions={actions} />}
      <div ref={scroller} className={styles.scroller} hidden={list.length === 0}>
        <div className={styles.rows} style={{ height: virtual.getTotalSize() }}>
          {virtual.getVirtualItems().map(({ key, index, start }) => {
            const song = list[index];
            if (!song) return null;
            const Row = rows[song.status];
            return (
              <div
                key={key}
                ref={virtual.measureElement}
                data-index={index}
                className={styles.place}
                style={{ transform: `translateY(${start}px)` }}
              >
                <Row
                  song={song}
                  actions={actions}
                  isSelected={song.id === selectedId}
                  isOnAir={song.id === player.id}
                  isPlaying={song.id === player.id && player.playing}
                />
              </div>
            );
          })}
        </div>
      </div>
    </>
  );
}

function WallEmptyState({ state, actions }: Omit<WallListProps, 'list'>) {
  const show = (title: string, hint: string, buttons?: ReactNode) => (
    <EmptyState
      className={styles.empty}
      icon={<Music size={28} />}
      title={title}
      hint={hint}
      actions={buttons}
    />
  );
  const create = <Button onClick={() => actions.setPage('create')}>去创作</Button>;
  const archived = '创作或改编完成的歌曲会自动归档到这里';

  if (state.page === 'lib') {
    if (!state.libQuery.trim() && state.libFilter === 'all')
      return show('音乐库还没有作品', archived, create);
    const clear = () => {
      actions.setLibQuery('');
      actions.setLibFilter('all');
    };
    return show(
      '没有匹配的作品',
      '请调整搜索词或筛选条件，或开始一次新的创作',
      <>
        <Button variant="secondary" onClick={clear}>
          清除筛选
        </Button>
        {create}
      </>,
    );
  }
  if (state.wallView === 'history') return show('还没有任何作品', archived);
  return show(
    '本次还没有生成作品',
    '填写左侧描述并点击「开始创作」，本次生成的作品会出现在这里',
    <Button variant="secondary" onClick={() => actions.setWallView('history')}>
      查看历史作品
    </Button>,
  );
}
