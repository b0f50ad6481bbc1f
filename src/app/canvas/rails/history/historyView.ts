import { useMemo, useState } from 'react';
import { create } from 'zustand';
import { useOpenDocument } from '@/canvas/model/hooks';
import { type HistoryTab, listGenerationHistory } from './historyItems';

export const historyTabs = [
  { value: 'image', label: '图片' },
  { value: 'video', label: '视频' },
  { value: 'audio', label: '音频' },
] as const;

const pageSize = 12;

/** The panel and the modal that it expands to show the same tab. */
export const useHistoryView = create<{ tab: HistoryTab; isExpanded: boolean }>(() => ({
  tab: 'image',
  isExpanded: false,
}));

export const setHistoryTab = (tab: HistoryTab) => useHistoryView.setState({ tab });
export const setHistoryExpanded = (isExpanded: boolean) => useHistoryView.setState({ isExpanded });

/** Follows every change of the canvas: only for what is on screen. */
export function useGenerationHistory() {
  const nodes = useOpenDocument('nodes');
  return useMemo(() => listGenerationHistory(nodes), [nodes]);
}

/** One page of the chosen tab, and what its pager needs. */
export function useHistoryPage() {
  const tab = useHistoryView(view => view.tab);
  const items = useGenerationHistory().filter(item => item.tab === tab);
  const [chosen, setChosen] = useState({ tab, page: 1 });
  if (chosen.tab !== tab) setChosen({ tab, page: 1 });
  const page = Math.max(1, Math.min(chosen.page, Math.ceil(items.length / pageSize)));
  return {
    tab,
    shown: items.slice((page - 1) * pageSize, page * pageSize),
    pager: items.length > pageSize && {
      page,
      pageSize,
      total: items.length,
      onChange: (next: number) => setChosen({ tab, page: next }),
    },
  };
}
