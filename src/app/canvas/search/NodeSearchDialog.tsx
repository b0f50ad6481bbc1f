/*
 * Shows the search over the open document's nodes while the store says it is open. Nodes become
 * search items, the chip and the query filter them into hits, and the active row is an index into
 * those hits. Arrow keys move that index while the focus stays in the field, and Enter or a click
 * goes to the node and gives the focus back to the canvas. Escape and presses outside are caught
 * on the window.
 */
import { AudioLines, CircleAlert, Group, Image, type LucideIcon, Shapes, Type, Video } from 'lucide-react';
import { type KeyboardEvent, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { useOpenDocument } from '@/canvas/model/hooks';
import { selectFoundNode } from '@/canvas/view/flow/selecting/clicks';
import { canvasViewport } from '@/canvas/view/flow/viewport/canvasViewport';
import { MediaThumb } from '@/canvas/view/mentions/thumbs';
import { listen } from '@/common/listen';
import { together } from '@/common/together';
import { sendWindowEvent } from '@/common/windowEvents';
import { Chip } from '@/kit/controls/Chip';
import { SearchInput } from '@/kit/controls/SearchInput';
import { isComposingKey } from '@/kit/keys';
import { EmptyState } from '@/kit/status/EmptyState';
import { zLayers } from '@/kit/zLayers';
import { NodeList } from './NodeList';
import { closeNodeSearch, useNodeSearch } from './nodeSearch';
import styles from './search.module.css';
import { filterSearchItems, listSearchItems, type NodeSearchItem, type SearchKind } from './searchItems';
import { showNode } from './showNode';

const kinds: Record<SearchKind, { label: string; icon: LucideIcon }> = {
  image: { label: '图片', icon: Image },
  video: { label: '视频', icon: Video },
  audio: { label: '音频', icon: AudioLines },
  text: { label: '文本', icon: Type },
  grp: { label: '分组', icon: Group },
  failed: { label: '失败', icon: CircleAlert },
  other: { label: '其他', icon: Shapes },
};

/**
 * The chips stand in the key order of kinds, with "all" before them.
 */
const chips = ['all', ...(Object.keys(kinds) as SearchKind[])] as const;

/**
 * No step is 0, so a plain truth test in handleKey tells these keys from others.
 */
const rowKeys: Record<string, number> = { ArrowUp: -1, ArrowDown: 1 };

function faceOf({ kind, thumb }: NodeSearchItem) {
  const Icon = kinds[kind].icon;
  // A failed node keeps the error icon even when it has a thumb.
  if (kind === 'failed') return <Icon size={16} color="var(--err)" />;
  return thumb ? <MediaThumb kind={kind} url={thumb} /> : <Icon size={16} />;
}

function backToCanvas() {
  closeNodeSearch();
  canvasViewport.element()?.focus({ preventScroll: true });
}

/**
 * A group is selected and fitted as a whole, while a single node goes through showNode, which also
 * sets a minimum zoom.
 */
function choose({ nodeId, isGroup }: NodeSearchItem) {
  backToCanvas();
  if (!isGroup) return showNode(nodeId);
  selectFoundNode(nodeId);
  sendWindowEvent('orvex_fit_group', { groupId: nodeId });
}

/** Finds nodes and groups by name or prompt, and goes to the one chosen. */
export function NodeSearchDialog() {
  const isOpen = useNodeSearch(search => search.isOpen);
  // The returned function is the cleanup: the open state lives in a store outside this component
  // and would otherwise still be true at the next mount.
  useEffect(() => closeNodeSearch, []);
  // OpenSearch mounts anew at each opening, so query, chip and row start afresh and its window
  // listeners exist only while it shows.
  return isOpen && <OpenSearch />;
}

function OpenSearch() {
  const dialog = useRef<HTMLDivElement>(null);
  const [{ query, kind, row }, setSearch] = useState({
    query: '',
    kind: 'all' as SearchKind | 'all',
    row: 0,
  });
  const nodes = useOpenDocument('nodes');
  const items = useMemo(() => listSearchItems(nodes), [nodes]);
  const hits = useMemo(() => filterSearchItems(items, kind, query), [items, kind, query]);
  // The nodes can change while the search is open and leave fewer hits than row expects: row 5
  // with 3 hits becomes 2. Without hits this is -1, which finds no hit in handleKey.
  const activeIndex = Math.min(row, hits.length - 1);
  const setQuery = (next: string) => setSearch({ query: next, kind, row: 0 });

  // An effect event sees the current query, although the effect that calls it runs only on mount.
  // The first Escape empties the query, the next one closes.
  const stepBack = useEffectEvent(() => (query ? setQuery('') : backToCanvas()));
  useEffect(() => {
    function takeEscape(event: globalThis.KeyboardEvent) {
      if (event.key !== 'Escape' || isComposingKey(event)) return;
      // Caught in the capture phase on the window, so handlers further down don't act on the same
      // Escape.
      event.stopImmediatePropagation();
      stepBack();
    }
    function closeOnOutsidePress({ target }: PointerEvent) {
      // Closing on a press of the trigger would let the click that follows toggle the search open
      // again.
      if (!(target instanceof Element) || target.closest('[data-node-search-trigger]')) return;
      if (!dialog.current?.contains(target)) closeNodeSearch();
    }
    return together(
      listen(window, 'keydown', takeEscape, { capture: true }),
      listen(window, 'pointerdown', closeOnOutsidePress, { capture: true }),
    );
  }, []);

  function handleKey(event: KeyboardEvent) {
    const [by, hit] = [rowKeys[event.key], hits[activeIndex]];
    if (isComposingKey(event) || !hit) return;
    // Wraps at both ends: with 3 hits, up from 0 gives (0 - 1 + 3) % 3 = 2, and down from 2 gives
    // 0. Enter counts only in the field, so a focused chip or row keeps its own.
    if (by) setSearch({ query, kind, row: (activeIndex + by + hits.length) % hits.length });
    else if (event.key === 'Enter' && event.target instanceof HTMLInputElement) choose(hit);
    else return;
    event.preventDefault();
  }

  return (
    <div
      ref={dialog}
      role="dialog"
      aria-label="节点搜索"
      tabIndex={-1}
      className={`cx-panel ${styles.dialog}`}
      style={{ zIndex: zLayers.CANVAS_FLYOUT + 10 }}
      data-popovers="node-search"
      onKeyDown={handleKey}
      // The canvas would take the keyboard.
      onClick={event => event.stopPropagation()}
    >
      <SearchInput
        autoFocus
        value={query}
        onChange={setQuery}
        placeholder="搜索节点：名称 / 提示词…（Esc 关闭）"
      />
      {/* biome-ignore lint/a11y/noStaticElementInteractions: only leaves the caret in the field */}
      <div className="cx-wrap cx-near" onMouseDown={event => event.preventDefault()}>
        {chips.map(chip => (
          <Chip key={chip} selected={chip === kind} onSelect={() => setSearch({ query, kind: chip, row: 0 })}>
            {chip === 'all' ? '全部' : kinds[chip].label}
          </Chip>
        ))}
      </div>
      {hits.length === 0 ? (
        <EmptyState size="sm" title="无匹配节点" />
      ) : (
        <NodeList
          key={`${kind}:${query}`}
          label="搜索结果"
          items={hits}
          faceOf={faceOf}
          activeIndex={activeIndex}
          onChoose={choose}
        />
      )}
    </div>
  );
}
