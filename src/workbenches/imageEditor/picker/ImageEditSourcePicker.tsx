import { ImageOff } from 'lucide-react';
import { type DragEvent, useEffect, useState } from 'react';
import { type CanvasImageRef, useCanvasImages } from '@/canvas/nodes/canvasImages';
import { errorMessage } from '@/common/errors';
import { createLog } from '@/common/log';
import { containsQuery } from '@/common/texts';
import { sendWindowEvent } from '@/common/windowEvents';
import { pictureNow } from '@/generation/results/pictureNow';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { SearchInput } from '@/kit/controls/SearchInput';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { Spinner } from '@/kit/status/Loading';
import { MediaTile } from '@/library/pane/MediaTile';
import { useAssetSearch } from '@/storage/library/assetSearch';
import type { LibraryItem } from '@/storage/library/records';
import { libraryManager } from '@/storage/services';
import type { OverlayProps } from '../../frame/records';
import { handleUploadForEdit } from '../openFile';
import styles from './picker.module.css';

const log = createLog('ImageEditSourcePicker');

interface SourceImage {
  id: string;
  name: string;
  url: string;
  pick(): void;
}

const fromCanvas = ({ id, nodeId, sourceUrl, displayName = '画布图片' }: CanvasImageRef): SourceImage => ({
  id,
  name: displayName,
  // Made from the picture itself, for which the canvas has a small version: the node's own thumbnail may be lost.
  url: sourceUrl,
  async pick() {
    const imageUrl = await pictureNow(sourceUrl, nodeId);
    if (imageUrl) sendWindowEvent('orvex_open_image_editor', { nodeId, imageUrl, sourceName: displayName });
  },
});

const fromLibrary = ({ id, name, url, sourceTemplateId }: LibraryItem): SourceImage => ({
  id,
  name: name || '未命名',
  url,
  pick: () =>
    sendWindowEvent('orvex_open_image_editor', {
      imageUrl: url,
      ...(name.trim() && { sourceName: name.trim() }),
      ...(sourceTemplateId && { sourceTemplateId }),
    }),
});

/** The library's pictures, read when the user first opens that tab. */
function useLibraryImages(isWanted: boolean) {
  const [items, setItems] = useState<LibraryItem[]>();
  const [error, setError] = useState<string>();
  useEffect(() => {
    if (!isWanted || items || error !== undefined) return;
    let isCurrent = true;
    libraryManager.getNonSoraLibraryAssets().then(
      assets => isCurrent && setItems(assets.filter(({ type, url }) => type === 'image' && url)),
      cause => {
        log.error('读取资产库失败', cause);
        if (isCurrent) setError(errorMessage(cause));
      },
    );
    return () => {
      isCurrent = false;
    };
  }, [isWanted, items, error]);
  return { items, error, retry: () => setError(undefined) };
}

/** Lets the user choose the picture that the image editor opens. */
export function ImageEditSourcePicker({ onClose }: OverlayProps<unknown>) {
  const [source, setSource] = useState<'canvas' | 'library'>('canvas');
  const [search, setSearch] = useState('');
  const [isDraggedOver, setDraggedOver] = useState(false);
  const canvasImages = useCanvasImages();
  const library = useLibraryImages(source === 'library');
  const matchesSearch = useAssetSearch();

  const isOnCanvas = source === 'canvas';
  const all = isOnCanvas ? canvasImages : (library.items ?? []);
  const shown = isOnCanvas
    ? canvasImages.filter(({ displayName }) => containsQuery([displayName], search)).map(fromCanvas)
    : (library.items ?? []).filter(item => matchesSearch(item, search)).map(fromLibrary);

  function take(pick: () => void) {
    onClose();
    pick();
  }
  function takeFile(file: File | undefined) {
    if (file) take(() => handleUploadForEdit(file));
  }
  const dropping = {
    onDragOver(event: DragEvent) {
      event.preventDefault();
      setDraggedOver(true);
    },
    onDragLeave(event: DragEvent<HTMLElement>) {
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDraggedOver(false);
    },
    onDrop(event: DragEvent) {
      event.preventDefault();
      setDraggedOver(false);
      takeFile(event.dataTransfer.files[0]);
    },
  };

  function body() {
    if (!isOnCanvas && library.error !== undefined)
      return (
        <EmptyState icon={<ImageOff />} title="读取资产库失败" hint={library.error} onRetry={library.retry} />
      );
    if (!isOnCanvas && !library.items)
      return <EmptyState icon={<Spinner size={24} />} title="正在读取资产库…" />;
    if (all.length === 0)
      return (
        <EmptyState
          icon={<ImageOff />}
          title={isOnCanvas ? '画布上还没有图片' : '资产库里还没有图片'}
          hint="从本地导入一张图片开始编辑"
        />
      );
    if (shown.length === 0)
      return <EmptyState icon={<ImageOff />} title={`没有和「${search.trim()}」匹配的图片`} />;
    return (
      <ul className={styles.grid}>
        {shown.map(({ id, name, url, pick }) => (
          <li key={id}>
            <button type="button" title={name} aria-label={name} onClick={() => take(pick)}>
              <span className={styles.face}>
                <MediaTile type="image" url={url} />
              </span>
              <span className={styles.name}>{name}</span>
            </button>
          </li>
        ))}
      </ul>
    );
  }

  return (
    <Modal
      open
      title="选择要编辑的图片"
      width={720}
      height={600}
      classNames={{ body: styles.body }}
      onClose={onClose}
      footer={
        <>
          <Button variant="ghost" onClick={onClose}>
            取消
          </Button>
          <FileButton accept="image/*" onChoose={takeFile}>
            从本地导入
          </FileButton>
        </>
      }
    >
      <section
        className={styles.source}
        aria-label="图片来源"
        data-dragged-over={isDraggedOver || undefined}
        {...dropping}
      >
        <div className={`cx-row cx-ends cx-apart ${styles.bar}`}>
          <SegmentedControl
            aria-label="图片来源"
            value={source}
            options={[
              { value: 'canvas', label: `画布 ${canvasImages.length}` },
              { value: 'library', label: library.items ? `资产库 ${library.items.length}` : '资产库' },
            ]}
            onChange={setSource}
          />
          <SearchInput value={search} onChange={setSearch} placeholder="搜索名称" ariaLabel="搜索图片名称" />
        </div>
        <p className="cx-note">点选图片开始编辑，或把本地图片拖到这里</p>
        {body()}
      </section>
    </Modal>
  );
}
