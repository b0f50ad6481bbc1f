/*
 * Offers a comic's voice-overs as a text or as packed audio. The dialog keeps no state and exports
 * nothing itself: a click calls one of the parent's callbacks, and whether the dialog then closes
 * is up to the parent.
 */
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import styles from './exportDialogs.module.css';

interface VoiceoverExportDialogProps {
  /** How many pages have a voice-over. */
  audioCount: number;
  onExportText(): void;
  onExportAudio(): void;
  onClose(): void;
}

export function VoiceoverExportDialog({
  audioCount,
  onExportText,
  onExportAudio,
  onClose,
}: VoiceoverExportDialogProps) {
  // `open` is constant, so the parent hides the dialog by no longer rendering it. With no voiced
  // page the ZIP button is disabled and its title says why, while the text can still be chosen.
  return (
    <Modal
      open
      scrimClosable
      width={520}
      title="选择配音导出格式"
      onClose={onClose}
      footer={
        <Button variant="ghost" onClick={onClose}>
          取消
        </Button>
      }
    >
      <div className="cx-wrap">
        <Button variant="secondary" onClick={onExportText}>
          TXT 文案
        </Button>
        <Button
          disabled={audioCount === 0}
          title={audioCount === 0 ? '当前没有已生成配音' : `打包 ${audioCount} 页配音`}
          onClick={onExportAudio}
        >
          音频包 ZIP（{audioCount} 页）
        </Button>
      </div>
      <p className={styles.note}>
        TXT 保留逐页旁白 / 对话文案；音频包仅包含已生成配音页，文件名为 page_N，格式与配音相同。
      </p>
    </Modal>
  );
}
