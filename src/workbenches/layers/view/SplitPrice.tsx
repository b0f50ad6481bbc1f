import { nodesNeighbours } from '@/canvas/nodes/neighbours';
import { PriceTag } from '@/generation/prices/view/PriceTag';

/** What one more split costs. */
export function SplitPrice() {
  const { layerSplit } = nodesNeighbours;
  return (
    layerSplit && (
      <PriceTag modelId={layerSplit.modelId()} taskType="IMG2IMG" resolution={layerSplit.readResolution()} />
    )
  );
}
