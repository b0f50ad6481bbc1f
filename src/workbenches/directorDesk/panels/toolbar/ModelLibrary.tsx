import { Box, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { FileButton } from '@/kit/controls/FileButton';
import { IconButton } from '@/kit/controls/IconButton';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { EmptyState } from '@/kit/status/EmptyState';
import { importModelFile, modelFileEndings } from '../../figures/importModel';
import { buildPropCatalog, propCategories } from '../../figures/propCatalog';
import type { DirectorAsset } from '../../records';
import { activeDirectorNode } from '../../store/deskNode';
import { director, useDirectorStore } from '../../store/director';
import styles from './toolbar.module.css';

const catalog = buildPropCatalog();
const ownModels = 'my-models';
const tabs = propCategories.map(({ id, label }) => ({ value: id as string, label }));

type Prop = Pick<DirectorAsset, 'fileName' | 'name' | 'url'>;

const projectNow = () => useDirectorStore.getState().project;

/** Adds a prop to the scene. All objects of one file share one asset. */
function addProp({ fileName, name, url }: Prop) {
  const known = projectNow().assets.find(asset => asset.url === url);
  if (known) director.addObjectFromAsset(known.id);
  else director.addImportedAsset({ kind: 'prop', fileName, name, url, assetSource: 'library' });
}

async function importModel(file: File): Promise<void> {
  const node = activeDirectorNode();
  try {
    const { fileName, name, url } = await importModelFile(file);
    if (activeDirectorNode() !== node) return;
    director.beginUndoBatch();
    if (!projectNow().assets.some(asset => asset.url === url))
      director.addImportedAsset({
        kind: 'prop',
        fileName,
        name,
        url,
        assetSource: 'local',
        addToScene: false,
      });
    addProp({ fileName, name, url });
    director.endUndoBatch();
    toast.success(`已导入「${name}」`);
  } catch (error) {
    toast.failure('模型导入失败', error);
  }
}

async function removeModel({ id, name }: DirectorAsset) {
  const isUsed = projectNow().objects.some(object => object.assetRefId === id);
  const message = `从所有场景的模型库里删除「${name}」？${isUsed ? '这个场景里用到它的对象也会删除。' : ''}`;
  const node = activeDirectorNode();
  const isSure = await confirmDialog({ title: '删除模型', message, confirmLabel: '删除' });
  // Another scene may have a different asset with the same id.
  if (isSure && activeDirectorNode() === node) director.removeImportedAsset(id);
}

interface CardProps {
  prop: Prop & { thumbUrl?: string };
  onAdd(): void;
  onRemove?(): void;
}

function ModelCard({ prop: { name, thumbUrl }, onAdd, onRemove }: CardProps) {
  return (
    <li>
      <button type="button" title={`添加 ${name}`} onClick={onAdd}>
        {thumbUrl ? (
          <img src={thumbUrl} alt="" loading="lazy" />
        ) : (
          <Box size={28} strokeWidth={1.4} aria-hidden />
        )}
        <span>{name}</span>
      </button>
      {onRemove && (
        <IconButton size="sm" className={styles.remove} label={`删除 ${name}`} onClick={onRemove}>
          <Trash2 size={13} />
        </IconButton>
      )}
    </li>
  );
}

/** The window with the studio's props and the user's own models. */
export function ModelLibrary({ onClose }: { onClose(): void }) {
  const [tab, setTab] = useState(tabs[0]?.value ?? ownModels);
  const [isImporting, setImporting] = useState(false);
  const assets = useDirectorStore(desk => desk.project.assets);
  const own = assets.filter(asset => asset.sourceType === 'model' && asset.assetSource === 'local');
  const take = async (file: File) => {
    setImporting(true);
    await importModel(file);
    setImporting(false);
  };
  const add = (prop: Prop) => {
    addProp(prop);
    onClose();
  };
  return (
    <>
      <header className="cx-ends">
        <h3>模型库</h3>
        <FileButton
          size="sm"
          accept={modelFileEndings.join()}
          disabled={isImporting}
          title="FBX 或 OBJ 文件"
          onChoose={file => void take(file)}
        >
          {isImporting ? '正在导入…' : '导入模型'}
        </FileButton>
      </header>
      <SegmentedControl size="sm" aria-label="模型分类" value={tab} options={tabs} onChange={setTab} />
      <ul className={styles.models}>
        {tab === ownModels
          ? own.map(asset => (
              <ModelCard
                key={asset.id}
                prop={asset}
                onAdd={() => add(asset)}
                onRemove={() => void removeModel(asset)}
              />
            ))
          : catalog
              .filter(prop => prop.categoryId === tab)
              .map(prop => <ModelCard key={prop.id} prop={prop} onAdd={() => add(prop)} />)}
      </ul>
      {tab === ownModels && own.length === 0 && (
        <EmptyState size="sm" title="还没有自己的模型" hint="导入的 FBX 和 OBJ 文件在所有场景里都能用。" />
      )}
    </>
  );
}
