import { type ComponentType, createElement, type FunctionComponent, use } from 'react';
import { createStore, type StoreApi, useStore } from 'zustand';
import { LateFailure } from './LateFailure';
import { PartBoundary } from './PartBoundary';

export interface LateFailureProps<Props> {
  /** Loads it again, and shows it once that works. */
  onRetry(): void;
  isRetrying: boolean;
  /** The part was loaded, and can't be drawn. */
  isBroken?: boolean;
  /** What the part itself would have been given. */
  given: Props;
}

type State<Props> = { Part: ComponentType<Props> } | { isRetrying: boolean };

interface LatePart<Props> {
  load(): Promise<ComponentType<Props>>;
  /** The first attempt, for which the nearest `Suspense` waits. It never rejects. */
  first?: Promise<void>;
  /** How the last attempt went. */
  state: StoreApi<State<Props>>;
  Failure: ComponentType<LateFailureProps<Props>>;
}

function attempt<Props>({ state, load }: LatePart<Props>): Promise<void> {
  return load().then(
    Part => state.setState({ Part }, true),
    () => state.setState({ isRetrying: false }, true),
  );
}

function LateView<Props extends object>({ part, given }: { part: LatePart<Props>; given: Props }) {
  const state = useStore(part.state);
  // A part that is there draws at once: after any wait, React holds it back for a moment, and keys pressed meanwhile are lost.
  if (!('Part' in state)) {
    part.first ??= attempt(part);
    use(part.first);
  }
  if ('Part' in state) {
    return (
      <PartBoundary
        failed={redraw => <part.Failure onRetry={redraw} isRetrying={false} isBroken given={given} />}
      >
        <state.Part {...given} />
      </PartBoundary>
    );
  }
  function retry() {
    part.state.setState({ isRetrying: true }, true);
    void attempt(part);
  }
  return <part.Failure onRetry={retry} isRetrying={state.isRetrying} given={given} />;
}

/**
 * A component whose module loads when it is first shown, below a `Suspense` as with React's `lazy`. When the
 * module can't be loaded, or the component not be drawn, that shows in its own place, with a way to try
 * again; the page around it lives on.
 */
export function latePart<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Failure: ComponentType<LateFailureProps<Props>> = LateFailure,
): FunctionComponent<Props> & {
  /** Ahead of use. A failure shows nowhere: it is asked for again on use. */
  load(): Promise<void>;
} {
  const part: LatePart<Props> = {
    load,
    state: createStore<State<Props>>(() => ({ isRetrying: false })),
    Failure,
  };
  return Object.assign((given: Props) => createElement(LateView<Props>, { part, given }), {
    load: async () => part.state.setState({ Part: await load() }, true),
  });
}
