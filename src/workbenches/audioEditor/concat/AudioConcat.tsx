/*
 * Lets the user gather sounds, put them in order and submit them for joining. The parent owns the
 * list of clips; the notice, the open picker and its turn number are kept here. Files, canvas
 * nodes and library items are all turned into clips with ids of their own and end in `add`, which
 * applies the limit. Canvas choices are there at once, while the library loads behind a picker
 * that is already open and may be closed before the answer comes.
 */
import { AudioLines, FolderOpen, Library, Plus } from 'lucide-react';
import { useRef, useState } from 'react';
import type { ReferenceMentionItem } from '@/canvas/model/mentions/records';
import type { CanvasNode } from '@/canvas/model/records';
import { concatLimits } from '@/common/bridge/mediaOpsApi';
import { createLog } from '@/common/log';
import { chooseFiles } from '@/kit/chooseFiles';
import { Button } from '@/kit/controls/Button';
import { Sortable } from '@/kit/lists/Sortable';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { Modal } from '@/kit/overlays/Modal';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { zLayers } from '@/kit/zLayers';
import { collectCanvasMediaChoices, type MediaChoice } from '@/library/picking/choices';
import { MediaPickerDialog } from '@/library/picking/MediaPickerDialog';
import type { LibraryItem } from '@/storage/library/records';
import { libraryManager } from '@/storage/services';
import type { AudioConcatClip } from '../../mediaTasks/records';
import { ClipRow } from './ClipRow';
import { addClips, moveClip } from './clipList';
import styles from './concat.module.css';

const log = createLog('AudioConcat');

/** A sound may be joined more than once: each time it is another clip. */
const newClip = <Clip extends Omit<AudioConcatClip, 'id'>>(clip: Clip) => ({
  id: crypto.randomUUID(),
  ...clip,
});

/**
 * Each call makes a new id, so a node that is picked again after the picker was reopened becomes a
 * second clip.
 */
export const clipFromCanvas = ({ displayName: name, imageUrl: url, nodeId }: ReferenceMentionItem) =>
  newClip({ source: 'canvas' as const, name, url, nodeId });

/**
 * A choice is already a finished clip, so what the picker hands back goes to `add` as it is.
 */
type Choice = AudioConcatClip & MediaChoice;

/**
 * Spread into the dialog as props, so these names must match the dialog's.
 */
interface Picker {
  mode: 'canvas' | 'library';
  choices: readonly Choice[];
  /**
   * Set only while the library is being read. The later `setPicker` call leaves it out, which ends
   * the loading.
   */
  loading?: boolean;
}

interface AudioConcatProps {
  open: boolean;
  /**
   * Changes go out through `setClips`; `onSubmit` gets a copy of this list.
   */
  clips: readonly AudioConcatClip[];
  setClips(clips: readonly AudioConcatClip[]): void;
  /**
   * Without it the menu entry for the canvas is disabled.
   */
  getCanvasNodes?(): readonly CanvasNode[];
  loadLibraryAssets?(): Promise<LibraryItem[]>;
  onClose(): void;
  onSubmit(clips: AudioConcatClip[]): void;
}

/** Collects and orders sounds from files, the canvas and the library, to join them into one. */
export function AudioConcat({
  open,
  clips,
  setClips,
  getCanvasNodes,
  loadLibraryAssets = () => libraryManager.getNonSoraLibraryAssets(),
  onClose,
  onSubmit,
}: AudioConcatProps) {
  const [notice, setNotice] = useState('');
  const { button, popover } = usePopoverButton('menu');
  const [picker, setPicker] = useState<Picker>();
  /** Counts the opened pickers. A late answer of the library is dropped if its picker is gone. */
  const turn = useRef(0);

  // The notice is replaced along with the list, so an older message doesn't outlive a later pick.
  // With 18 of 20 places taken, five new clips fill the list and the notice counts three.
  function add(added: AudioConcatClip[]) {
    const next = addClips(clips, added);
    setClips(next.clips);
    setNotice(next.notice);
  }

  const addFiles = (files: readonly File[]) =>
    add(files.map(file => newClip({ source: 'local', name: file.name, file })));

  // Returns the turn number, by which a caller that awaits something can tell later whether its
  // picker is still the open one.
  function showPicker(picker: Picker) {
    turn.current += 1;
    setPicker(picker);
    return turn.current;
  }

  function closePicker() {
    // Closing counts too. A picker opened as turn 1 leaves the count at 2 when it closes, so a
    // late answer that belongs to turn 1 doesn't open it again.
    turn.current += 1;
    setPicker(undefined);
  }

  function pickFromCanvas() {
    // An empty canvas opens no picker; the notice below the list says so instead.
    const choices = collectCanvasMediaChoices(getCanvasNodes?.() ?? [], 'audio').map(clipFromCanvas);
    if (choices.length === 0) setNotice('当前画布没有音频节点');
    else showPicker({ mode: 'canvas', choices });
  }

  async function pickFromLibrary() {
    // Opened before the library is read, so the user sees at once that it is loading and can close
    // it.
    const own = showPicker({ mode: 'library', choices: [], loading: true });
    try {
      // Items without an address are left out, since nothing could be loaded from them.
      const choices = (await loadLibraryAssets())
        .filter(({ type, url }) => type === 'audio' && url)
        .map(({ name, url }) => newClip({ source: 'library' as const, name: name || '未命名', url }));
      if (turn.current !== own) return;
      // Uses `setPicker` and not `showPicker`: it is the same picker getting its choices, so the
      // turn stays. The return skips the closing below.
      if (choices.length > 0) return setPicker({ mode: 'library', choices });
      setNotice('资产库里还没有音频');
    } catch (error) {
      // Logged before the turn is checked, so a failure is recorded even if the picker is gone;
      // the user then gets no message.
      log.error('读取资产库失败', error);
      if (turn.current !== own) return;
      setNotice('读取资产库失败，请稍后重试');
    }
    // Reached when the library has no sounds or couldn't be read. The picker goes, and the notice
    // explains why.
    closePicker();
  }

  // `Sortable` speaks of ids and `moveClip` of indexes. An id that isn't in the list gives -1,
  // which as a target leaves the order as it was.
  const placeOf = (id: string) => clips.findIndex(clip => clip.id === id);

  // Blocks only the submit button and gives it a title with the reason; the list can still be
  // edited.
  const isTooShort = clips.length < concatLimits.minClips;
  const footer = (
    <>
      <Button variant="ghost" onClick={onClose}>
        取消
      </Button>
      <Button
        disabled={isTooShort}
        title={isTooShort ? `至少需要 ${concatLimits.minClips} 段` : undefined}
        onClick={() => onSubmit([...clips])}
      >
        开始拼接
      </Button>
    </>
  );
  return (
    <Modal open={open} title="拼接音频" width={560} footer={footer} onClose={onClose}>
      <header className={`cx-row cx-apart cx-note ${styles.head}`}>
        <span>按列表顺序首尾相接，生成一个新的音频节点。</span>
        <span>
          已选 {clips.length} / {concatLimits.maxClips}
        </span>
      </header>
      <Sortable
        items={clips}
        onMove={(id, overId) => setClips(moveClip(clips, placeOf(id), placeOf(overId)))}
      >
        <ol className={styles.list}>
          {clips.map((clip, index) => (
            <ClipRow
              key={clip.id}
              clip={clip}
              index={index}
              isLast={index === clips.length - 1}
              onMove={to => setClips(moveClip(clips, index, to))}
              onRemove={() => setClips(clips.filter(other => other !== clip))}
            />
          ))}
        </ol>
      </Sortable>
      <div className="cx-row cx-apart cx-note">
        <Button
          {...button}
          variant="secondary"
          iconLeft={<Plus size={14} />}
          disabled={clips.length >= concatLimits.maxClips}
        >
          添加音频
        </Button>
        {notice && <span role="status">{notice}</span>}
      </div>
      <DropdownMenu
        {...popover}
        zIndex={zLayers.MENU}
        aria-label="添加音频"
        items={[
          {
            key: 'local',
            label: '本地上传',
            icon: <FolderOpen size={14} />,
            // No limit is passed on here, so the user may choose more files than there are places;
            // `add` cuts off the rest.
            onSelect: () => chooseFiles('audio/*', addFiles, { multiple: true }),
          },
          {
            key: 'canvas',
            label: '从当前画布选',
            icon: <AudioLines size={14} />,
            disabled: !getCanvasNodes,
            onSelect: pickFromCanvas,
          },
          {
            key: 'library',
            label: '从资产库选',
            icon: <Library size={14} />,
            // The promise can be left alone, because a failed read is caught inside.
            onSelect: () => void pickFromLibrary(),
          },
        ]}
      />
      {picker && (
        <MediaPickerDialog<Choice>
          {...picker}
          kind="audio"
          max={concatLimits.maxClips - clips.length}
          onPick={add}
          onClose={closePicker}
        />
      )}
    </Modal>
  );
}
