/*
 * Lays out each posted graph and answers with one flat list.
 */
import { type LayoutGraph, layOutGraph } from './layOutGraph';

self.onmessage = ({ data }: MessageEvent<LayoutGraph[]>) => self.postMessage(data.flatMap(layOutGraph));
