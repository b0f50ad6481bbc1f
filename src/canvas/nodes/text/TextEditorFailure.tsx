import { Button } from '@/kit/controls/Button';
import { LateFailure } from '@/kit/late/LateFailure';
import type { LateFailureProps } from '@/kit/late/latePart';
import type { NodeView } from '../registry/records';
import { StaticText } from './StaticText';

/** The text stays readable when its editor can't be loaded. */
export function TextEditorFailure({
  given: { node, onExit },
  ...retry
}: LateFailureProps<{ node: NodeView; onExit(): void }>) {
  return (
    <>
      <LateFailure {...retry}>
        <Button size="sm" variant="ghost" onClick={onExit}>
          取消
        </Button>
      </LateFailure>
      {node.data.prompt && <StaticText markdown={node.data.prompt} />}
    </>
  );
}
