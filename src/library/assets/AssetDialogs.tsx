import { type ReactNode, useId, useState } from 'react';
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

interface SaveDialogProps {
  title: string;
  save(): Promise<void>;
  onClose(): void;
  children: ReactNode;
}

/** Enter in a field saves, too. After a failure the dialog stays, with what was typed. */
function SaveDialog({ title, save, onClose, children }: SaveDialogProps) {
  const formId = useId();
  const footer = (
    <>
      <Button variant="secondary" onClick={onClose}>
        取消
      </Button>
      <Button variant="primary" type="submit" form={formId}>
        保存
      </Button>
    </>
  );
  return (
    <Modal open sub width={640} title={title} footer={footer} onClose={onClose}>
      <form
        id={formId}
        className={form.form}
        onSubmit={event => {
          event.preventDefault();
          save().then(onClose, () => toast.error('更新失败，请重试'));
        }}
      >
        {children}
      </form>
    </Modal>
  );
}

export function TextAssetDialog({ asset, onClose }: DialogProps) {
  const [prompt, setPrompt] = useState(asset.prompt ?? '');
  return (
    <SaveDialog
      title={`文本资产 · ${asset.name || '未命名'}`}
      save={() => handleUpdateAsset(asset.id, { prompt })}
      onClose={onClose}
    >
      <TextArea aria-label="文本内容" rows={10} value={prompt} onChange={setPrompt} />
    </SaveDialog>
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
  return (
    <SaveDialog title="编辑资产" save={save} onClose={onClose}>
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
    </SaveDialog>
  );
}
