import { FileText, Trash2 } from 'lucide-react';
import { dragNode } from '@/canvas/view/import/dragTypes';
import { MediaThumb } from '@/canvas/view/mentions/thumbs';
import { firstCharacters } from '@/common/characters';
import { IconButton } from '@/kit/controls/IconButton';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { AudioPlayer } from '@/library/audio/AudioPlayer';
import { handleDeleteAssets } from '@/library/items/changeAssets';
import { nodeDataOfAsset } from '@/library/items/placeAsset';
import type { LibraryItem } from '@/storage/library/records';
import styles from './assets.module.css';

const excerptLength = 50;

async function deleteAsset(id: string) {
  const question = { title: '删除资产', message: '确定从资产库删除该素材？', confirmLabel: '删除' };
  if (!(await confirmDialog(question))) return;
  await handleDeleteAssets([id]).catch(() => toast.error('删除失败，请重试'));
}

function AssetThumbnail({ type, url, prompt }: LibraryItem) {
  if (type === 'audio') return <AudioPlayer audioUrl={url} />;
  if (type !== 'text') return <MediaThumb kind={type} url={url} />;
  const excerpt = firstCharacters(prompt || '无内容', excerptLength);
  return (
    <>
      <FileText size={16} />
      <p>
        {excerpt}
        {prompt && excerpt !== prompt && '...'}
      </p>
    </>
  );
}

export function AssetTile({ asset }: { asset: LibraryItem }) {
  const { id, name, prompt, category } = asset;
  return (
    <li
      draggable
      title={prompt || name || '无描述'}
      className={styles.tile}
      onDragStart={({ dataTransfer }) => dragNode(dataTransfer, nodeDataOfAsset(asset))}
    >
      <div className={styles.face}>
        <AssetThumbnail {...asset} />
      </div>
      <footer>
        <span>{name || '未命名'}</span>
        <IconButton size="sm" label="删除" title="删除" onClick={() => deleteAsset(id)}>
          <Trash2 />
        </IconButton>
        <small>{category}</small>
      </footer>
    </li>
  );
}
