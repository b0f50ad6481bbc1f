import { Pencil, Send, Trash2 } from 'lucide-react';
import { cloudSync } from '@/storage/cloudSync';
import type { LibraryItem } from '@/storage/library/records';
import { hasPendingImagePick } from '../items/imagePick';
import { CardBadge, ItemCard, TextFace } from '../pane/Card';
import { MediaTile } from '../pane/MediaTile';
import type { CardContext } from '../pane/records';
import styles from './assets.module.css';
import { useCardAudio } from './useCardAudio';

export interface AssetActions {
  insert(asset: LibraryItem): void;
  preview(asset: LibraryItem): void;
  edit(asset: LibraryItem): void;
  remove(asset: LibraryItem): void;
  showMenu(asset: LibraryItem, x: number, y: number): void;
}

const typeBadges = { image: 'IMG', video: 'VID', audio: 'AUD', text: 'TXT' };

function Equaliser() {
  return (
    <svg role="img" aria-label="正在播放" className={styles.equaliser} width={24} height={24}>
      {[5, 13, 20, 9, 15, 5].map((height, index) => {
        const x = 1 + 4 * index;
        const style = { animationDelay: `${-150 * index}ms` };
        return <rect key={x} x={x} y={12 - height / 2} width={2} height={height} rx={1} style={style} />;
      })}
    </svg>
  );
}

interface AssetCardProps {
  asset: LibraryItem;
  context: CardContext;
  actions: AssetActions;
}

/** In the grid and in the list. */
export function AssetCard({ asset, context, actions }: AssetCardProps) {
  const { id, type, url, prompt } = asset;
  const audio = useCardAudio(url);
  const isGrid = context.layout === 'grid';
  const syncFailure = cloudSync.failedReason('library', id);

  function open() {
    if (type === 'audio') void audio.toggle();
    else if (type === 'image' && hasPendingImagePick()) actions.insert(asset);
    else actions.preview(asset);
  }

  function face() {
    if (type === 'text') return <TextFace>{prompt?.slice(0, isGrid ? 60 : 100) || '无内容'}</TextFace>;
    return audio.isPlaying ? <Equaliser /> : <MediaTile {...asset} />;
  }

  return (
    <ItemCard
      item={asset}
      context={context}
      face={face()}
      badges={
        <>
          <CardBadge>{typeBadges[type] ?? type}</CardBadge>
          {syncFailure && (
            <CardBadge isAlarm title={syncFailure}>
              同步失败
            </CardBadge>
          )}
        </>
      }
      actions={[
        { label: '发送到画布', Icon: Send, run: () => actions.insert(asset) },
        {
          label: isGrid ? '编辑：名称/分类/拼音前缀/提示词' : '编辑',
          Icon: Pencil,
          run: () => actions.edit(asset),
        },
        { label: '删除', Icon: Trash2, run: () => actions.remove(asset) },
      ]}
      onOpen={open}
      // Outside a batch the first click has opened it.
      onDoubleClick={() => context.isBatch && type !== 'audio' && actions.preview(asset)}
      onContextMenu={event => {
        event.preventDefault();
        actions.showMenu(asset, event.clientX, event.clientY);
      }}
    />
  );
}
