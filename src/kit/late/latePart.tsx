import { type ComponentType, createElement, type FunctionComponent, use } from 'react';
import { createStore, type StoreApi, useStore } from 'zustand';
import { LateFailure } from './LateFailure';

export interface LateFailureProps<Props> {
  /** Loads it again, and shows it once that works. */
  onRetry(): void;
  isRetrying: boolean;
  /** What the part itself would have been given. */
  given: Props;
}

type State<Props> =
  | { Part: ComponentType<Props> }
  /** The first attempt, for which the nearest `Suspense` waits. */
  | { first: Promise<void> }
  | { isRetrying: boolean };

interface LatePart<Props> {
  state: StoreApi<State<Props> | null>;
  load(): Promise<ComponentType<Props>>;
  Failure: ComponentType<LateFailureProps<Props>>;
}

function loadInto<Props>({ state, load }: LatePart<Props>): Promise<void> {
  return load().then(
    Part => state.setState({ Part }, true),
    () => state.setState({ isRetrying: false }, true),
  );
}

function stateOf<Props>(part: LatePart<Props>): State<Props> {
  const { state } = part;
  if (!state.getState()) state.setState({ first: loadInto(part) }, true);
  return state.getState() as State<Props>;
}

function LateView<Props extends object>({ part, given }: { part: LatePart<Props>; given: Props }) {
  useStore(part.state);
  let state = stateOf(part);
  if ('first' in state) {
    use(state.first);
    state = stateOf(part);
  }
  if ('Part' in state) return <state.Part {...given} />;
  if ('first' in state) return null;
  function retry() {
    part.state.setState({ isRetrying: true }, true);
    void loadInto(part);
  }
  return <part.Failure onRetry={retry} isRetrying={state.isRetrying} given={given} />;
}

/**
 * A component whose module loads when it is first shown, below a `Suspense` as with React's `lazy`. When the module can't
 * be loaded, that shows in the component's own place, with a way to try again; the page around it lives on.
 */
export function latePart<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Failure: ComponentType<LateFailureProps<Props>> = LateFailure,
): FunctionComponent<Props> {
  const part: LatePart<Props> = { state: createStore<State<Props> | null>(() => null), load, Failure };
  return given => createElement(LateView<Props>, { part, given });
}
