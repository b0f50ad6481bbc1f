/*
 * Keeps which popover of a rail is open and whether a click has pinned it. Every action first
 * cancels the pending close, so an earlier timer can't shut what has been opened since.
 */
import { useEffect, useMemo, useRef, useState } from 'react';

interface RailState {
  openId: string | null;
  pinnedId: string | null;
}

const closed: RailState = { openId: null, pinnedId: null };

/** One popover of a rail is open at a time: under the pointer, or pinned by a click. */
export function useRailPopovers(closeDelayMs = 200) {
  const [state, setState] = useState(closed);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const actions = useMemo(() => {
    function change(next: (state: RailState) => RailState) {
      clearTimeout(timer.current);
      setState(next);
    }
    return {
      hoverOpen: (id: string) =>
        change(now => (now.pinnedId || now.openId === id ? now : { ...now, openId: id })),
      hoverClose(id: string) {
        clearTimeout(timer.current);
        // The state is judged when the timer fires, not when it is set: a popover pinned by then,
        // or another one opened, stays.
        const close = () => setState(now => (!now.pinnedId && now.openId === id ? closed : now));
        timer.current = setTimeout(close, closeDelayMs);
      },
      togglePin: (id: string) => change(now => (now.pinnedId === id ? closed : { openId: id, pinnedId: id })),
      closeAll: () => change(() => closed),
    };
  }, [closeDelayMs]);
  return { ...state, ...actions };
}

export type RailPopovers = ReturnType<typeof useRailPopovers>;
