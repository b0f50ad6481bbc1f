import { ChevronDown, Layers } from 'lucide-react';
import { useState } from 'react';
import type { FoldScope } from '@/canvas/model/folds/candidates';
import { Button } from '@/kit/controls/Button';
import { DropdownMenu } from '@/kit/overlays/DropdownMenu';
import { zLayers } from '@/kit/zLayers';

const scopes: [FoldScope, string][] = [
  ['picked', '折叠选中'],
  ['upstream', '折叠上游'],
  ['downstream', '折叠下游'],
  ['related', '折叠关联'],
];

export function FoldByButton({ onFoldBy }: { onFoldBy(scope: FoldScope): void }) {
  const [button, setButton] = useState<HTMLElement | null>(null);
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button
        ref={setButton}
        variant="ghost"
        size="sm"
        iconLeft={<Layers />}
        iconRight={<ChevronDown />}
        onClick={() => setOpen(!isOpen)}
      >
        折叠
      </Button>
      <DropdownMenu
        open={isOpen}
        onClose={() => setOpen(false)}
        anchorEl={button}
        align="center"
        zIndex={zLayers.MENU}
        aria-label="折叠范围"
        items={scopes.map(([scope, label]) => ({ key: scope, label, onSelect: () => onFoldBy(scope) }))}
      />
    </>
  );
}
