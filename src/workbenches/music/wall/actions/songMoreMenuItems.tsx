import {
  AudioLines,
  Captions,
  Download,
  Film,
  FolderPlus,
  Pencil,
  SquarePlus,
  Trash2,
  WandSparkles,
} from 'lucide-react';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { downloadSong } from '../../handOn/export/saveSongAs';
import type { MusicWork } from '../../model/musicWork';
import type { MusicWorkbenchActions } from '../../state/musicWorkbench';

/** The menu's entries for a finished song. */
export function songMoreMenuItems(
  song: MusicWork,
  actions: MusicWorkbenchActions,
  saveToLibrary?: () => void,
): MenuItem[] {
  const { id } = song;
  const open = (kind: 'insert' | 'lyrics' | 'stems' | 'delete') => () => actions.openModal({ kind, id });
  return [
    { key: 'remix', label: '改编此曲', icon: <WandSparkles />, onSelect: () => actions.remixFrom(id) },
    { key: 'insert', label: '插入画布', icon: <SquarePlus />, onSelect: open('insert') },
    ...(saveToLibrary
      ? [{ key: 'library', label: '存入资产库', icon: <FolderPlus />, onSelect: saveToLibrary }]
      : []),
    { key: 'sep1', separator: true },
    {
      key: 'lyrics',
      label: '改歌词',
      icon: <Captions />,
      disabled: song.instrumental,
      onSelect: open('lyrics'),
    },
    { key: 'rename', label: '重命名', icon: <Pencil />, onSelect: () => actions.startRename(id) },
    { key: 'sep2', separator: true },
    {
      key: 'dl-audio',
      label: '下载音频',
      icon: <Download />,
      onSelect: () => void downloadSong(song, 'audio'),
    },
    { key: 'dl-video', label: '下载视频', icon: <Film />, onSelect: () => void downloadSong(song, 'video') },
    { key: 'stems', label: '音轨分离', icon: <AudioLines />, onSelect: open('stems') },
    { key: 'sep3', separator: true },
    { key: 'delete', label: '删除', icon: <Trash2 />, danger: true, onSelect: open('delete') },
  ];
}
