import { ChevronDown, Layers } from 'lucide-react';
import type { FoldScope } from '@/canvas/model/folds/candidates';
import { Button } from '@/kit/controls/Button';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { usePopoverButton } from '@/kit/overlays/usePopoverButton';
import { zLayers } from '@/kit/zLayers';

const scopes: [FoldScope, string][] = [
  ['picked', '折叠选中'],
  ['upstream', '折叠上游'],
  ['downstream', '折叠下游'],
  ['related', '折叠关联'],
];

export function FoldByButton({ onFoldBy }: { onFoldBy(scope: FoldScope): void }) {
  const { button, popover } = usePopoverButton('menu');
  return (
    <>
      <Button {...button} variant="ghost" size="sm" iconLeft={<Layers />} iconRight={<ChevronDown />}>
        折叠
      </Button>
      <DropdownMenu
        {...popover}
        align="center"
        zIndex={zLayers.MENU}
        aria-label="折叠范围"
        items={scopes.map(([scope, label]) => ({ key: scope, label, onSelect: () => onFoldBy(scope) }))}
      />
    </>
  );
}
