import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Field } from '@/kit/controls/Field';
import { TextArea } from '@/kit/controls/TextArea';
import { TextField } from '@/kit/controls/TextField';
import { toast } from '@/kit/dialogs/toast';
import { Modal } from '@/kit/overlays/Modal';
import { Select } from '@/kit/overlays/Select';
import { builtInLibraryCategories } from '@/storage/library/categories';
import { assetFolderStore } from '@/storage/library/folders/folderRegistry';
import type { LibraryItem } from '@/storage/library/records';
import { FolderSelect } from '../folders/FolderSelect';
import { readRegistry } from '../folders/registry';
import form from '../form.module.css';
import { handleUpdateAsset } from '../items/changeAssets';
import { MediaTile } from '../pane/MediaTile';
import styles from './assets.module.css';

export interface DialogProps {
  asset: LibraryItem;
  onClose(): void;
}

/** After a failure the dialog stays, with what was typed. */
function SaveButtons({ save, onClose }: { save(): Promise<void>; onClose(): void }) {
  return (
    <>
      <Button variant="secondary" onClick={onClose}>
        取消
      </Button>
      <Button variant="primary" onClick={() => save().then(onClose, () => toast.error('更新失败，请重试'))}>
        保存
      </Button>
    </>
  );
}

export function TextAssetDialog({ asset, onClose }: DialogProps) {
  const [prompt, setPrompt] = useState(asset.prompt ?? '');
  const footer = <SaveButtons save={() => handleUpdateAsset(asset.id, { prompt })} onClose={onClose} />;
  return (
    <Modal
      open
      sub
      width={640}
      title={`文本资产 · ${asset.name || '未命名'}`}
      footer={footer}
      onClose={onClose}
    >
      <TextArea aria-label="文本内容" rows={10} value={prompt} onChange={setPrompt} />
    </Modal>
  );
}

const categories = builtInLibraryCategories.map(name => ({ value: name, label: name }));

export function AssetEditDialog({ asset, onClose }: DialogProps) {
  const registry = readRegistry(assetFolderStore);
  // Only what the user changes is saved: another window or device may change the rest meanwhile.
  const [changes, setChanges] = useState<Partial<LibraryItem>>({});
  const [chosenFolderId, setFolderId] = useState<string>();
  // What lies in a folder shows there only, so a new category leads out of it.
  const ownFolderId = changes.category ? undefined : registry.effectiveFolderId(asset.id);
  const folderId = chosenFolderId ?? ownFolderId ?? '';
  const fields = {
    name: asset.name ?? '',
    category: asset.category || '人物',
    pinyinPrefix: asset.pinyinPrefix ?? '',
    prompt: asset.prompt ?? '',
    ...changes,
  };
  const bind = (field: 'name' | 'category' | 'pinyinPrefix' | 'prompt') => ({
    value: fields[field],
    onChange: (value: string) => setChanges({ ...changes, [field]: value }),
  });
  async function save() {
    await handleUpdateAsset(asset.id, changes);
    if (changes.category) assetFolderStore.moveAssetsToCustomCategory([asset.id], null);
    if (changes.category || chosenFolderId !== undefined)
      assetFolderStore.assignAssetToFolder(asset.id, folderId || null);
  }
  const footer = <SaveButtons save={save} onClose={onClose} />;
  return (
    <Modal open sub width={640} title="编辑资产" footer={footer} onClose={onClose}>
      <div className={form.form}>
        <div className={styles.summary}>
          <div>
            <MediaTile {...asset} />
          </div>
          <strong>{asset.name || '未命名'}</strong>
          <span className={form.note}>{asset.category}</span>
        </div>
        <div className={form.pair}>
          <Field label="名称">
            <TextField {...bind('name')} />
          </Field>
          <Field label="分类">
            <Select options={categories} {...bind('category')} />
          </Field>
          <Field label="所属文件夹">
            <FolderSelect registry={registry} value={folderId} onChange={setFolderId} />
          </Field>
          <Field label="拼音前缀">
            <TextField {...bind('pinyinPrefix')} />
          </Field>
        </div>
        <Field label="提示词">
          <TextArea rows={6} {...bind('prompt')} />
        </Field>
      </div>
    </Modal>
  );
}
