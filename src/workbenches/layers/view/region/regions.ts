import { create } from 'zustand';
import type { LayerSplitRegionTool } from '@/canvas/nodes/neighbours';
import { drafts } from '@/kit/drafts';
import { boxesDraft } from '../../requests';
import type { LayerBox } from '../../stack/records';

type Regions = readonly LayerBox[];

interface RegionState {
  /** The picture node on which the tool is open. */
  nodeId: string | null;
  /** The boxes in the order in which they were drawn. */
  regions: Regions;
  selectedIndex: number | null;
  past: readonly Regions[];
  future: readonly Regions[];
}

const closed: RegionState = { nodeId: null, regions: [], selectedIndex: null, past: [], future: [] };

/** The boxes around things to split out of a picture. They are stored as a draft until the split has begun. */
export const layerSplitRegionStore = create<RegionState>(() => closed);

const { getState, setState, subscribe } = layerSplitRegionStore;

subscribe(({ nodeId, regions }, before) => {
  if (nodeId && nodeId === before.nodeId && regions !== before.regions)
    drafts.write(boxesDraft(nodeId), regions);
});

export const openRegionTool = (nodeId: string): void =>
  setState({ ...closed, nodeId, regions: drafts.read<Regions>(boxesDraft(nodeId), []) });

export const exitRegionTool = (): void => setState(closed);

/** Closes the tool and drops its boxes. */
export function dropRegions(): void {
  const { nodeId } = getState();
  if (nodeId) drafts.remove(boxesDraft(nodeId));
  exitRegionTool();
}

export function selectRegion(index: number | null): void {
  const { nodeId, regions } = getState();
  if (nodeId) setState({ selectedIndex: index !== null && regions[index] ? index : null });
}

function change(regions: Regions, selectedIndex: number | null) {
  const { regions: before, past } = getState();
  setState({ regions, selectedIndex, past: [...past, before], future: [] });
}

export function addRegion(box: LayerBox): void {
  const { nodeId, regions } = getState();
  if (nodeId) change([...regions, box], regions.length);
}

export function removeRegion(index: number): void {
  const { nodeId, regions } = getState();
  if (nodeId && regions[index]) change(regions.toSpliced(index, 1), null);
}

export function undoRegions(): void {
  const { regions, past, future } = getState();
  const before = past.at(-1);
  if (before)
    setState({
      regions: before,
      selectedIndex: null,
      past: past.slice(0, -1),
      future: [...future, regions],
    });
}

export function redoRegions(): void {
  const { regions, past, future } = getState();
  const after = future.at(-1);
  if (after)
    setState({ regions: after, selectedIndex: null, past: [...past, regions], future: future.slice(0, -1) });
}

export const layerSplitRegionTool: LayerSplitRegionTool = {
  subscribe,
  nodeId: () => getState().nodeId,
  close: exitRegionTool,
  removeSelectedRegion() {
    const { selectedIndex } = getState();
    if (selectedIndex !== null) removeRegion(selectedIndex);
  },
};
