/*
 * Shows a list of host media in a modal and hands the files of the chosen items to its caller. The
 * picker hook owns the list and the selection, while props decide how items are loaded, identified
 * and fetched. Confirming fetches the selected ids, reports those that failed, waits for the
 * caller to take the files and then closes. Closing raises a counter, which tells a confirmation
 * still under way that it no longer has a say over the dialog.
 */
import { useRef, useState } from 'react';
import type { HostMediaItem } from '@/common/cutBridge/methods';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import type { WorkbenchBridge } from '../../../bridge/bridgeClient';
import { toast } from '../../../ui/toast';
import shared from '../assets.module.css';
import { describeFetchProblems, type FetchFiles } from './bridgeFiles';
import { HostMediaRow } from './HostMediaRow';
import styles from './hostImport.module.css';
import { type BridgeItemPickerOptions, useBridgeItemPicker } from './useBridgeItemPicker';

export interface ImportDialogProps {
  bridge?: WorkbenchBridge;
  open: boolean;
  onOpenChange: (open: boolean) => void;
  /** The dialog stays busy until it has finished. */
  onFilesSelected: (files: File[]) => unknown;
}

export type ImportDialogCopy = Record<'title' | 'empty' | 'confirm' | 'busy', string>;

interface HostImportDialogProps<Item>
  extends ImportDialogProps,
    Pick<BridgeItemPickerOptions<Item>, 'load' | 'idOf' | 'single'> {
  source: '资产库' | '画布';
  copy: ImportDialogCopy;
  fetchFiles: FetchFiles;
}

/** Lists media of the studio and fetches the chosen ones. */
export function HostImportDialog<Item extends HostMediaItem>(props: HostImportDialogProps<Item>) {
  const {
    bridge,
    open,
    onOpenChange,
    onFilesSelected,
    idOf,
    single = false,
    source,
    copy,
    fetchFiles,
  } = props;
  // An empty name becomes undefined, so that a failure is reported without a blank name.
  const picker = useBridgeItemPicker({ ...props, nameOfItem: ({ name }: Item) => name || undefined });
  const [isBusy, setBusy] = useState(false);
  // A confirmation belongs to the opening in which it began.
  const closings = useRef(0);

  function close() {
    closings.current++;
    setBusy(false);
    onOpenChange(false);
  }

  async function confirm() {
    // Remembers the count at the start. If it was 0 and the user cancels, `close` makes it 1, and
    // a fetch that returns afterwards is dropped without a toast or an import.
    const opening = closings.current;
    const isCurrent = () => closings.current === opening;
    setBusy(true);
    try {
      const outcome = await fetchFiles(bridge, picker.selectedIds, picker.nameOf);
      if (!isCurrent()) return;
      const problem = describeFetchProblems(outcome, source);
      const hasFiles = outcome.files.length > 0;
      if (problem) toast[hasFiles ? 'warning' : 'error'](problem);
      // With nothing fetched the dialog stays open and keeps the selection; the `finally` below
      // frees the button for another try.
      if (!hasFiles) return;
      // From here on the files are in the caller's hands: cancelling closes the dialog but doesn't
      // call them back.
      await onFilesSelected(outcome.files);
      if (isCurrent()) close();
    } finally {
      // Skipped after a close, which has already reset the flag. Without the check, an old
      // confirmation could end the busy state of a newer one.
      if (isCurrent()) setBusy(false);
    }
  }

  // Only a multiple choice shows its number, as in "导入 3".
  const count = picker.selectedCount > 0 && !single ? ` ${picker.selectedCount}` : '';
  const whyEmpty = picker.hasFailed ? '未能读取列表，请关闭后重试' : copy.empty;
  // Becomes false once there are items to show, and the rows then take the place of the notice.
  const notice = picker.loading ? '加载中…' : picker.items.length === 0 && whyEmpty;
  return (
    <Modal
      open={open}
      onClose={close}
      sub
      // A click beside it takes back no import.
      scrimClosable={!isBusy}
      title={copy.title}
      width={480}
      footer={
        <>
          <Button variant="secondary" onClick={close}>
            取消
          </Button>
          <Button disabled={picker.selectedCount === 0 || isBusy} onClick={confirm}>
            {isBusy ? copy.busy : copy.confirm + count}
          </Button>
        </>
      }
    >
      <div className={styles.list} inert={isBusy}>
        {notice ? (
          <p className={shared.notice}>{notice}</p>
        ) : (
          picker.items.map(item => (
            <HostMediaRow
              key={idOf(item)}
              item={item}
              single={single}
              isSelected={picker.isSelected(idOf(item))}
              onToggle={() => picker.toggle(idOf(item))}
            />
          ))
        )}
      </div>
    </Modal>
  );
}
