import { FolderOpen, Images, Upload } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import type { CanvasNode } from '@/canvas/model/records';
import { createLog } from '@/common/log';
import { toast } from '@/kit/dialogs/toast';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { zLayers } from '@/kit/zLayers';
import { persistLibraryMedia } from '@/storage/assets/persistMedia';
import { libraryManager } from '@/storage/services';
import { canvasImageChoices, libraryImageChoices, type MediaChoice, resolvePickedImage } from './choices';
import { MediaPickerDialog } from './MediaPickerDialog';

const log = createLog('assetLibrary');

export interface ReferencePick {
  /** An address that still leads to the picture when its node is gone. */
  url: string;
  libraryAssetId?: string;
}

interface SourcePickerOptions<Target> {
  /** Without it nothing can be picked from the canvas. */
  getCanvasNodes?(): readonly CanvasNode[];
  canvasLabel?: string;
  onToast?(message: string): void;
  /** Opens the caller's own upload. */
  onLocal(target: Target): void;
  /** Runs the action once the user agrees; at once where there is nothing to agree to. */
  confirm(action: () => void, target: Target): void;
  onPicked(target: Target, pick: ReferencePick): void;
  /** Lets the user pick several at once. */
  multiple?: {
    /** How many may still be added. */
    max(): number;
    onPickedMany(target: Target, picks: ReferencePick[]): void;
  };
}

interface OpenDialog<Target> {
  mode: 'canvas' | 'library';
  target: Target;
  max: number;
  choices: MediaChoice[];
  isLoading: boolean;
}

/**
 * A menu that takes a reference picture from the disk, the canvas or the library. The caller renders `overlays`, and
 * gets its own `target` back with each pick.
 */
export function useReferenceImageSourcePicker<Target>(options: SourcePickerOptions<Target>): {
  openMenu(anchor: Element, target: Target): void;
  overlays: ReactNode;
} {
  const {
    getCanvasNodes,
    canvasLabel = '从当前画布选',
    onToast = toast.info,
    onLocal,
    confirm,
    onPicked,
    multiple,
  } = options;
  const [menu, setMenu] = useState<{ anchor: Element; target: Target; isOpen: boolean }>();
  const [dialog, setDialog] = useState<OpenDialog<Target>>();
  /** The dialog that the user sees. A library that answers late must not fill the next one. */
  const current = useRef<symbol>(undefined);

  function show(opened: OpenDialog<Target> | undefined) {
    current.current = opened && Symbol();
    setDialog(opened);
    return current.current;
  }

  function pickFromCanvas(target: Target) {
    const choices = canvasImageChoices(getCanvasNodes?.() ?? []);
    if (choices.length === 0) return onToast('当前画布没有图片节点');
    confirm(() => {
      show({ mode: 'canvas', target, choices, isLoading: false, max: multiple?.max() ?? 1 });
    }, target);
  }

  async function loadLibrary(opened: OpenDialog<Target>) {
    const turn = show(opened);
    try {
      const choices = libraryImageChoices(await libraryManager.getNonSoraLibraryAssets());
      if (turn === current.current) setDialog({ ...opened, choices, isLoading: false });
    } catch (error) {
      log.error('[ComicReference] 读取资产库失败', error);
      if (turn !== current.current) return;
      // An empty list would say that there are no pictures.
      show(undefined);
      onToast('读取资产库失败，请稍后重试');
    }
  }

  async function pick(target: Target, chosen: MediaChoice[]) {
    const resolve = async ({ url, libraryAssetId }: MediaChoice): Promise<ReferencePick> => ({
      url: await resolvePickedImage(url, persistLibraryMedia),
      ...(libraryAssetId && { libraryAssetId }),
    });
    const resolved = await Promise.allSettled(chosen.map(resolve));
    const picks = resolved.flatMap(result => (result.status === 'fulfilled' ? result.value : []));
    if (picks.length < chosen.length) onToast('有图片无法读取，请重新选择');
    if (multiple) {
      if (picks.length > 0) multiple.onPickedMany(target, picks);
    } else if (picks[0]) onPicked(target, picks[0]);
  }

  function openMenu(anchor: Element, target: Target) {
    setMenu(before => ({ anchor, target, isOpen: !(before?.isOpen && before.anchor === anchor) }));
  }

  const menuItems = (target: Target) => [
    { key: 'local', label: '本地上传', icon: <Upload />, onSelect: () => onLocal(target) },
    {
      key: 'canvas',
      label: canvasLabel,
      icon: <Images />,
      disabled: !getCanvasNodes,
      onSelect: () => pickFromCanvas(target),
    },
    {
      key: 'library',
      label: '从资产库选',
      icon: <FolderOpen />,
      onSelect: () =>
        confirm(() => {
          const max = multiple?.max() ?? 1;
          void loadLibrary({ mode: 'library', target, choices: [], isLoading: true, max });
        }, target),
    },
  ];

  const overlays = (
    <>
      {menu && (
        <DropdownMenu
          open={menu.isOpen}
          anchorEl={menu.anchor}
          zIndex={zLayers.MENU}
          items={menuItems(menu.target)}
          onClose={() => setMenu({ ...menu, isOpen: false })}
        />
      )}
      {dialog && (
        <MediaPickerDialog
          mode={dialog.mode}
          choices={dialog.choices}
          loading={dialog.isLoading}
          max={dialog.max}
          instant={!multiple}
          onPick={chosen => void pick(dialog.target, chosen)}
          onClose={() => show(undefined)}
        />
      )}
    </>
  );
  return { openMenu, overlays };
}
