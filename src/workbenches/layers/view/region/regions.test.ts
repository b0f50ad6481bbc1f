import { node } from '@tests/builders/canvas';
import { beforeEach, expect, it } from 'vitest';
import { openDocument } from '@/canvas/model/openDocument';
import {
  addRegion,
  dropRegions,
  exitRegionTool,
  layerSplitRegionStore,
  layerSplitRegionTool,
  openRegionTool,
  redoRegions,
  selectRegion,
  undoRegions,
} from './regions';

const first = [0, 0, 0.5, 0.5] as const;
const second = [0.5, 0.5, 1, 1] as const;
const third = [0, 0.5, 0.5, 1] as const;

beforeEach(() => {
  openRegionTool('photo');
  dropRegions();
  openRegionTool('photo');
});

it('forgets what was undone once another box is drawn', () => {
  for (const box of [first, second]) addRegion(box);
  undoRegions();
  addRegion(third);
  redoRegions();
  expect(layerSplitRegionStore.getState()).toMatchObject({
    regions: [first, third],
    selectedIndex: 1,
    future: [],
  });
});

it('removes the selected box only, and takes that back', () => {
  for (const box of [first, second]) addRegion(box);
  selectRegion(null);
  layerSplitRegionTool.removeSelectedRegion();
  selectRegion(0);
  layerSplitRegionTool.removeSelectedRegion();
  expect(layerSplitRegionStore.getState().regions).toEqual([second]);
  undoRegions();
  expect(layerSplitRegionStore.getState().regions).toEqual([first, second]);
});

it('takes nothing while it is closed', () => {
  exitRegionTool();
  addRegion(first);
  expect(layerSplitRegionStore.getState()).toMatchObject({ nodeId: null, regions: [] });
});

it('keeps the boxes of a picture until they are given up', () => {
  addRegion(first);
  exitRegionTool();
  openRegionTool('other');
  expect(layerSplitRegionStore.getState().regions).toEqual([]);
  openRegionTool('photo');
  expect(layerSplitRegionStore.getState().regions).toEqual([first]);
});

it('boxes on one of several pictures are not shown on another', () => {
  const images = ['asset://first', 'asset://second'];
  const show = (selectedImageIndex: number) => {
    openDocument.change({ nodes: () => [node('photos', { images, selectedImageIndex })] });
    openRegionTool('photos');
    return layerSplitRegionStore.getState().regions;
  };
  show(0);
  addRegion(first);
  expect([show(1), show(0)]).toEqual([[], [first]]);
});
