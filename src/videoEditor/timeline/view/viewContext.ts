/*
 * Hands the timeline's view down through context and lets components subscribe to a slice of its
 * store.
 */
import { createContext, use } from 'react';
import { useStore } from 'zustand';
import type { TimelineView, ViewState } from './TimelineView';

export const TimelineViewContext = createContext<TimelineView | null>(null);

export function useTimelineView(): TimelineView {
  const view = use(TimelineViewContext);
  if (!view) throw new Error('This component must be rendered inside the timeline panel');
  return view;
}

/**
 * The selector should return a stable value, since a slice that is a new object each time counts
 * as changed.
 */
export function useViewState<Slice>(selector: (state: ViewState) => Slice): Slice {
  return useStore(useTimelineView().store, selector);
}
