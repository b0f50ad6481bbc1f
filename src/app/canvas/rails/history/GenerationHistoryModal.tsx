import { useEffect } from 'react';
import { Pagination } from '@/kit/controls/Pagination';
import { Tabs } from '@/kit/controls/Tabs';
import { Modal } from '@/kit/overlays/Modal';
import { showNode } from '../../search/showNode';
import { HistoryGrid } from './HistoryGrid';
import styles from './history.module.css';
import {
  historyTabs,
  setHistoryExpanded,
  setHistoryTab,
  useHistoryPage,
  useHistoryView,
} from './historyView';

const close = () => setHistoryExpanded(false);

function focusNode(nodeId: string) {
  // The dialog stands where the node is going to be.
  close();
  showNode(nodeId);
}

function HistoryPages() {
  const { tab, shown, pager } = useHistoryPage();
  return (
    <div className={styles.pages}>
      <Tabs value={tab} tabs={historyTabs} onChange={setHistoryTab} />
      <HistoryGrid key={tab} items={shown} onFocusNode={focusNode} />
      {pager && <Pagination {...pager} className={styles.pager} />}
    </div>
  );
}

export function GenerationHistoryModal() {
  const open = useHistoryView(view => view.isExpanded);
  useEffect(() => close, []);
  return (
    <Modal open={open} onClose={close} title="生成历史" width={720} scrimClosable>
      <HistoryPages />
    </Modal>
  );
}
