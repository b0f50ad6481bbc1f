import { Plus, Users } from 'lucide-react';
import { useEffect, useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { chooseFile } from '@/canvas/nodes/shell/imageActions';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { EmptyState } from '@/kit/status/EmptyState';
import { useReferenceImageSourcePicker } from '@/library/picking/useReferenceImageSourcePicker';
import { useDisplayMediaUrl } from '@/storage/media/sync/useSyncedMediaSource';
import { useComic, useComicWorkbench } from '../../editor/comicState';
import { comicToast } from '../../editor/projectEdits';
import type { ComicAsset } from '../../records';
import { drawRestOfPlan } from '../sheetBatch';
import { VoiceField } from '../voices/VoiceField';
import { AssetCard } from './AssetCard';
import { AssetDialog, assetTypes } from './AssetDialog';
import { confirmReferenceChange, type ReferenceField, setReference, uploadReference } from './actions';
import styles from './references.module.css';

interface Target {
  assetId: string;
  field: ReferenceField;
}

function Preview({ asset: { name, image }, onClose }: { asset: ComicAsset; onClose(): void }) {
  const shown = useDisplayMediaUrl(image);
  return (
    <Modal open scrimClosable width={960} title={name} onClose={onClose}>
      {shown && <img className={styles.preview} src={shown} alt={name} />}
    </Modal>
  );
}

/** 角色设定: who and what comes back on the pages, how it looks and how it sounds. */
export function CastPanel() {
  const { nodeId } = useComicWorkbench();
  const assets = useComic(comic => comic.assets);
  /** `new`, or the id of the asset that is edited. */
  const [edited, setEdited] = useState<string>();
  const [looked, setLooked] = useState<string>();
  useEffect(() => void drawRestOfPlan(nodeId), [nodeId]);

  const { openMenu, overlays } = useReferenceImageSourcePicker<Target>({
    getCanvasNodes: () => openDocument.nodes.filter(({ id }) => id !== nodeId),
    onToast: comicToast,
    onLocal: ({ assetId, field }) =>
      confirmReferenceChange(nodeId, () =>
        chooseFile('image/*', file => void uploadReference(nodeId, assetId, field, file)),
      ),
    confirm: action => confirmReferenceChange(nodeId, action),
    onPicked: ({ assetId, field }, pick) => setReference(nodeId, assetId, field, pick),
  });

  const listed = assets.filter(({ id }) => id !== 'cover_asset');
  const editedAsset = listed.find(({ id }) => id === edited);
  const lookedAsset = listed.find(({ id }) => id === looked);
  return (
    <div className={styles.panel}>
      <header>
        <h3>角色设定</h3>
        <Button variant="ghost" size="sm" iconLeft={<Plus />} onClick={() => setEdited('new')}>
          添加
        </Button>
      </header>
      <div className={styles.voice}>
        <span>旁白音色</span>
        <VoiceField />
      </div>
      {listed.length === 0 && (
        <EmptyState size="sm" icon={<Users />} title="暂无资产（生成方案后自动填充）" />
      )}
      {assetTypes.map(({ value, label }) => {
        const own = listed.filter(({ type }) => type === value);
        return (
          own.length > 0 && (
            <section key={value} aria-label={label}>
              <h4>
                {label} <small>{own.length}</small>
              </h4>
              {own.map(asset => (
                <AssetCard
                  key={asset.id}
                  asset={asset}
                  onChoose={(anchor, assetId) => openMenu(anchor, { assetId, field: 'image' })}
                  onEdit={setEdited}
                  onLook={setLooked}
                />
              ))}
            </section>
          )
        );
      })}
      {(edited === 'new' || editedAsset) && (
        <AssetDialog
          key={edited}
          asset={editedAsset}
          openStyleMenu={anchor =>
            editedAsset && openMenu(anchor, { assetId: editedAsset.id, field: 'styleImage' })
          }
          onClose={() => setEdited(undefined)}
        />
      )}
      {lookedAsset && <Preview asset={lookedAsset} onClose={() => setLooked(undefined)} />}
      {overlays}
    </div>
  );
}
