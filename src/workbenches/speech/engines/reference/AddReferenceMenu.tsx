import { FolderOpen, Images, Music, Plus, Upload } from 'lucide-react';
import { useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { chooseFiles } from '@/kit/chooseFiles';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { canvasMediaChoices, libraryMediaChoices, type MediaChoice } from '@/library/picking/choices';
import { MediaPickerDialog } from '@/library/picking/MediaPickerDialog';
import { libraryManager } from '@/storage/services';
import type { ReferenceItem } from '../seed/records';
import { MusicRefModal } from './MusicRefModal';
import { addLocalFile, addMedium } from './references';

const nouns = { audio: '音频', image: '图片' };
const accepted = { audio: 'audio/*', image: 'image/png,image/jpeg,image/webp' };

interface AddReferenceMenuProps {
  kind: 'audio' | 'image';
  disabled: boolean;
  /** Called when the item is in the list. */
  onAdded(item: ReferenceItem): void;
}

/** The ways of a sound or a picture into the list. */
export function AddReferenceMenu({ kind, disabled, onAdded }: AddReferenceMenuProps) {
  const { button, popover } = usePopoverButton('menu');
  const [dialog, setDialog] = useState<'music' | { mode: 'canvas' | 'library'; choices: MediaChoice[] }>();
  const noun = nouns[kind];

  async function add(item: ReferenceItem & { url: string }, seconds?: number) {
    if (await addMedium(item, seconds)) onAdded(item);
  }
  async function addFiles(chosen: readonly File[]) {
    for (const file of chosen) {
      const item = await addLocalFile(file, kind);
      if (item) onAdded(item);
    }
  }
  function offerCanvas() {
    const choices = canvasMediaChoices(openDocument.nodes, kind);
    if (choices.length > 0) setDialog({ mode: 'canvas', choices });
    else toast.info(`当前画布没有${noun}节点`);
  }
  async function offerLibrary() {
    try {
      const assets = await libraryManager.getNonSoraLibraryAssets();
      setDialog({ mode: 'library', choices: libraryMediaChoices(assets, kind) });
    } catch (error) {
      toast.failure('读取资产库失败', error);
    }
  }
  const ofSound = kind === 'audio';
  const items = [
    {
      key: 'file',
      label: `上传${noun}`,
      icon: <Upload />,
      onSelect: () => chooseFiles(accepted[kind], files => void addFiles(files), { multiple: ofSound }),
    },
    { key: 'canvas', label: '从画布选择', icon: <Images />, onSelect: offerCanvas },
    { key: 'library', label: '从资产库选择', icon: <FolderOpen />, onSelect: () => void offerLibrary() },
    ...(ofSound
      ? [{ key: 'music', label: '从音乐库选择', icon: <Music />, onSelect: () => setDialog('music') }]
      : []),
  ];
  const close = () => setDialog(undefined);
  return (
    <>
      <Button {...button} variant="secondary" size="sm" disabled={disabled} iconLeft={<Plus />}>
        {ofSound ? '添加参考音频' : '选择参考图'}
      </Button>
      <DropdownMenu {...popover} items={items} />
      {dialog === 'music' && (
        <MusicRefModal
          onClose={close}
          onPick={({ id, title, url, durationSec }) =>
            void add({ id: `music-${id}`, kind: 'audio', name: title, url }, durationSec)
          }
        />
      )}
      {dialog && dialog !== 'music' && (
        <MediaPickerDialog
          kind={kind}
          mode={dialog.mode}
          choices={dialog.choices}
          instant
          onPick={([choice]) =>
            choice &&
            void add({ id: choice.id, kind, name: choice.name, url: choice.url, nodeId: choice.nodeId })
          }
          onClose={close}
        />
      )}
    </>
  );
}
