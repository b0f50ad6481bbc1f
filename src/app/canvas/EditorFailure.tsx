import { Button } from '@/kit/controls/Button';
import { LateFailure } from '@/kit/late/LateFailure';
import type { LateFailureProps } from '@/kit/late/latePart';
import { goHome } from '../leaving/saveBeforeLeaving';

/** The project is open, but its screen couldn't be loaded or drawn. */
export function EditorFailure({ given: _, ...failure }: LateFailureProps<object>) {
  return (
    <main>
      <LateFailure {...failure}>
        <Button size="sm" variant="ghost" onClick={goHome}>
          返回首页
        </Button>
      </LateFailure>
    </main>
  );
}
