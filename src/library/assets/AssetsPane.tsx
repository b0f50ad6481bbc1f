import { type ReactNode, useState } from 'react';
import { toast } from '@/kit/dialogs/toast';
import { useAssetSearch } from '@/storage/library/assetSearch';
import { builtInLibraryCategories } from '@/storage/library/categories';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import type { LibraryItem } from '@/storage/library/records';
import { handleBatchUpdateAssets, handleDeleteAssets } from '../items/changeAssets';
import { askToDelete } from '../pane/folderActions';
import { LibraryPane } from '../pane/LibraryPane';
import { type AssetActions, AssetCard } from './AssetCard';
import { AssetEditDialog, TextAssetDialog } from './AssetDialogs';
import { AssetMenu, type AssetMenuRequest } from './AssetMenu';
import { BackupButtons } from './BackupButtons';
import { exportSeveralAssets } from './exportAssets';
import { MediaPreview } from './MediaPreview';
import { sendToCanvas } from './sendToCanvas';

const typeOptions = [
  { key: 'image', label: '图片' },
  { key: 'video', label: '视频' },
  { key: 'text', label: '文本' },
  { key: 'audio', label: '音频' },
];

const texts = {
  noun: '资产',
  shortNoun: '素材',
  emptyHint: '在画布节点右键 → 保存到资产库',
  categoryEmptyHint: '可通过素材「编辑」或批量「移动分类」归入该分类，或点「新建」在此分类下建文件夹',
  searchPlaceholder: '搜索资产：名称 / 拼音 / 提示词',
};

async function remove({ id, name }: LibraryItem) {
  if (!(await askToDelete('删除资产', `确定删除资产 "${name || '未命名'}"？`))) return;
  await handleDeleteAssets([id]).catch(() => toast.error('删除失败，请重试'));
}

/** The media and texts of the library. */
export function AssetsPane({
  assets,
  emptyActions,
  onClose,
}: {
  assets: readonly LibraryItem[];
  emptyActions: ReactNode;
  onClose(): void;
}) {
  const [dialog, setDialog] = useState<{ Dialog: typeof MediaPreview; asset: LibraryItem }>();
  const [menu, setMenu] = useState<AssetMenuRequest>();
  const matchesSearch = useAssetSearch();

  function send(items: readonly LibraryItem[]) {
    onClose();
    sendToCanvas(items);
  }

  const actions: AssetActions = {
    insert: asset => send([asset]),
    preview: asset => setDialog({ asset, Dialog: asset.type === 'text' ? TextAssetDialog : MediaPreview }),
    edit: asset => setDialog({ asset, Dialog: AssetEditDialog }),
    remove,
    showMenu: (asset, x, y) => setMenu({ asset, x, y }),
  };

  return (
    <>
      <LibraryPane<LibraryItem>
        items={assets}
        folderStore={assetFolderStore}
        builtinCategories={builtInLibraryCategories}
        typeOptions={typeOptions}
        texts={texts}
        typeOf={({ type }) => type}
        matchesSearch={matchesSearch}
        coverOf={asset => asset}
        renderCard={(asset, context) => <AssetCard asset={asset} context={context} actions={actions} />}
        onMoveToBuiltinCategory={(ids, category) => handleBatchUpdateAssets(ids, { category })}
        onDeleteItems={handleDeleteAssets}
        onExportItems={exportSeveralAssets}
        onSendFolderItems={send}
        toolbarExtra={<BackupButtons />}
        emptyActions={emptyActions}
      />
      {dialog && <dialog.Dialog asset={dialog.asset} onClose={() => setDialog(undefined)} />}
      {menu && <AssetMenu {...menu} actions={actions} onClose={() => setMenu(undefined)} />}
    </>
  );
}
