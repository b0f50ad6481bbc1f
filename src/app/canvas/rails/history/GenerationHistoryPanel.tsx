import { Info, Maximize2, X } from 'lucide-react';
import { IconButton } from '@/kit/controls/IconButton';
import { Pagination } from '@/kit/controls/Pagination';
import { SegmentedControl } from '@/kit/controls/SegmentedControl';
import { Tooltip } from '@/kit/overlays/Tooltip';
import { showNode } from '../../search/showNode';
import { RailPanel } from '../RailPanel';
import type { RailPanelProps } from '../records';
import { HistoryGrid } from './HistoryGrid';
import styles from './history.module.css';
import { historyTabs, setHistoryExpanded, setHistoryTab, useHistoryPage } from './historyView';

const aboutHistory = '列出当前画布上的生成结果，最新的在前';

export function GenerationHistoryPanel({ onRequestClose }: RailPanelProps) {
  const { tab, shown, pager } = useHistoryPage();
  function expand() {
    onRequestClose();
    setHistoryExpanded(true);
  }
  return (
    <RailPanel
      label="生成历史"
      head={<SegmentedControl size="sm" value={tab} options={historyTabs} onChange={setHistoryTab} />}
      actions={
        <>
          <IconButton id="histExpand" label="放大" title="放大：扩展为居中大窗（同数据源）" onClick={expand}>
            <Maximize2 />
          </IconButton>
          <IconButton id="histClose" label="关闭" title="关闭" onClick={onRequestClose}>
            <X />
          </IconButton>
        </>
      }
    >
      <HistoryGrid key={tab} items={shown} onFocusNode={showNode} />
      {pager && <Pagination {...pager} compact className={styles.pager} />}
      <footer className="cx-ends cx-fine">
        点击缩略图，在画布上找到它
        <Tooltip content={aboutHistory} placement="bottom">
          <Info size={13} role="img" aria-label={aboutHistory} />
        </Tooltip>
      </footer>
    </RailPanel>
  );
}
