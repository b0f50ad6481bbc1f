import { Copy, FolderPlus, ImageDown, Quote, RefreshCw, Trash2, WandSparkles } from 'lucide-react';
import { sendWindowEvent } from '@/common/windowEvents';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { toast } from '@/kit/dialogs/toast';
import type { MenuItem } from '@/kit/overlays/MenuList';
import { useHeard } from '@/kit/useHeard';
import { reuseHistoryEntry } from '../engines/engineChoice';
import { checkSound } from '../engines/reference/references';
import { usePublishItems } from '../publishing/usePublishItems';
import type { TtsHistoryEntry } from '../records';
import { scriptBodyOf } from '../script/plainScript';
import { importAudioToCanvas } from '../shell/importAudio';
import { showSpeechPage } from '../shell/navigation';
import { hasSpeechPage } from '../shell/pages';
import { ttsHistoryStore } from '../stores/ttsHistory';
import '../events';
import { speechTitle } from './speechTitle';

/** The menu of a speech in the history. */
export function useHistoryMenu(entry: TtsHistoryEntry, onApplied: () => void): MenuItem[] {
  const { id, audioUrl } = entry;
  const body = scriptBodyOf(entry);
  const name = speechTitle(entry);
  const canSave = useHeard('tts-save-to-library');
  const publishItems = usePublishItems(entry, kind =>
    sendWindowEvent('tts-plaza-publish', { kind, entryId: id }),
  );
  const reference = { audioUrl, name: [...body].slice(0, 12).join('') || '历史音频' };
  async function reuse(autoGenerate: boolean) {
    const answer = await reuseHistoryEntry(entry, autoGenerate);
    // A page that refuses has said why.
    if (answer === 'taken') onApplied();
    if (answer === 'unheard') toast.error('无法打开生成这条配音的页面，请稍后重试');
  }
  async function refer() {
    try {
      await checkSound(audioUrl, reference.name);
      showSpeechPage('audio-gen', { reference });
      onApplied();
    } catch (error) {
      toast.failure('引用失败', error);
    }
  }
  /** A slip of the hand would delete what was paid for: the notice takes it back. */
  async function remove() {
    try {
      await ttsHistoryStore.remove(id);
      toast.success('已删除', { duration: 8000, wayOut: { label: '撤销', go: () => void restore() } });
    } catch (error) {
      toast.failure('删除失败，记录仍在', error);
    }
  }
  const restore = () => ttsHistoryStore.add(entry).catch(error => toast.failure('恢复失败', error));
  const withSound: (MenuItem | false)[] = [
    hasSpeechPage('audio-gen') && {
      key: 'reference',
      label: '引用音频',
      icon: <Quote size={14} />,
      onSelect: () => void refer(),
    },
    {
      key: 'import',
      label: '导入画布',
      icon: <ImageDown size={14} />,
      onSelect: () => void importAudioToCanvas(audioUrl, name),
    },
    canSave && {
      key: 'save',
      label: '保存到资产库',
      icon: <FolderPlus size={14} />,
      onSelect: () => sendWindowEvent('tts-save-to-library', { audioUrl, name }),
    },
    ...publishItems,
  ];
  return [
    {
      key: 'reuse',
      label: '制作同款',
      icon: <WandSparkles size={14} />,
      onSelect: () => void reuse(false),
    },
    {
      key: 'again',
      label: '重新生成',
      icon: <RefreshCw size={14} />,
      onSelect: () => void reuse(true),
    },
    ...(audioUrl ? withSound.filter(item => item !== false) : []),
    {
      key: 'copy',
      label: '复制文案',
      icon: <Copy size={14} />,
      onSelect: () => void copyWithToast(body, '已复制文案'),
    },
    {
      key: 'remove',
      label: '删除',
      icon: <Trash2 size={14} />,
      danger: true,
      onSelect: () => void remove(),
    },
  ];
}
