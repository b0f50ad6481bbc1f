import { usePanelTracking } from '@/platform/telemetry/usePanelTracking';

/** Counts the chat as open while this component is mounted. */
export function ChatPanelTracking() {
  usePanelTracking('assistant.chat');
  return null;
}
