import { Download, ImagePlus, LibraryBig, Plus, Search, UserRound, UserRoundPlus } from 'lucide-react';
import { useState } from 'react';
import { containsQuery } from '@/common/texts';
import { Button } from '@/kit/controls/Button';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { TextField } from '@/kit/controls/TextField';
import { CardGrid } from '@/kit/lists/CardGrid';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { EmptyState } from '@/kit/status/EmptyState';
import { LibraryTileCard } from '../../library/cards/LibraryTileCard';
import libraryStyles from '../../library/dialogs/dialogs.module.css';
import type { StudioImage } from '../../studio/records';
import styles from './panel.module.css';

interface ImageActions {
  onUse(image: StudioImage): void;
  onInsert?(image: StudioImage): void;
  onSaveToLibrary(image: StudioImage): void;
  onDownload(image: StudioImage): void;
}

interface PortraitImageGalleryProps extends ImageActions {
  /** The newest first. */
  images: readonly StudioImage[];
  onCreate(): void;
  onDelete(id: string): void;
  onRename(image: StudioImage, name: string): void;
}

const filters = [
  { value: 'all', label: '全部' },
  { value: 'female', label: '女性' },
  { value: 'male', label: '男性' },
];

export const portraitImageMenuItems = (image: StudioImage, actions: ImageActions): MenuItem[] => [
  { key: 'use', label: '生成数字人', icon: <UserRoundPlus />, onSelect: () => actions.onUse(image) },
  ...(actions.onInsert
    ? [{ key: 'insert', label: '导入画布', icon: <ImagePlus />, onSelect: () => actions.onInsert?.(image) }]
    : []),
  { key: 'save', label: '加入资产库', icon: <LibraryBig />, onSelect: () => actions.onSaveToLibrary(image) },
  { key: 'download', label: '下载', icon: <Download />, onSelect: () => actions.onDownload(image) },
];

/** The portraits that were kept, each ready to become a digital human. */
export function PortraitImageGallery(props: PortraitImageGalleryProps) {
  const { images, onCreate, onDelete, onRename } = props;
  const [filter, setFilter] = useState('all');
  const [typed, setTyped] = useState('');
  const query = typed.trim();
  const shown = images.filter(
    ({ name, gender }) => (filter === 'all' || gender === filter) && containsQuery([name], query),
  );
  const emptyTitle = query
    ? `没有叫「${query}」的形象`
    : filter === 'all'
      ? '还没有形象'
      : '这一类还没有形象';
  return (
    <>
      <div className={libraryStyles.bar}>
        <SegmentedControl
          size="sm"
          aria-label="筛选形象"
          value={filter}
          options={filters}
          onChange={setFilter}
        />
        <TextField
          className={libraryStyles.search}
          prefix={<Search size={14} aria-hidden />}
          placeholder="搜形象名"
          aria-label="搜形象名"
          value={typed}
          onChange={setTyped}
        />
      </div>
      {shown.length === 0 ? (
        <EmptyState
          className={styles.middle}
          icon={<UserRound size={28} />}
          title={emptyTitle}
          hint="在生成结果上点『存入数字人形象库』，会存到这里"
          actions={
            <Button iconLeft={<Plus />} onClick={onCreate}>
              创建形象
            </Button>
          }
        />
      ) : (
        <CardGrid
          className={styles.grid}
          items={[undefined, ...shown]}
          keyOf={image => image?.id ?? 'create'}
          leastWidth={184}
          heightOf={width => (width * 4) / 3 + 44}
          renderCard={image =>
            image ? (
              <LibraryTileCard
                cover={image.url}
                name={image.name}
                openLabel={`预览形象 ${image.name}`}
                preview={{ url: image.url, isVideo: false }}
                actions={portraitImageMenuItems(image, props)}
                confirmText="删除这张形象？"
                onDelete={() => onDelete(image.id)}
                onRename={name => onRename(image, name)}
                renameLabel="形象名字"
              />
            ) : (
              <button type="button" className={libraryStyles.create} onClick={onCreate}>
                <Plus size={24} aria-hidden />
                <strong>创建形象</strong>
                <small>图片或文字生成</small>
              </button>
            )
          }
        />
      )}
    </>
  );
}
