import { Button } from '@/kit/controls/Button';
import { wayOutOf } from '@/models/errors/waysOut';

/**
 * A button to the place where the user can solve a failure, such as 充值; nothing if there is none. Takes an error or its
 * text.
 */
export function WayOutButton({ error }: { error: unknown }) {
  const wayOut = wayOutOf(error);
  return (
    wayOut && (
      <Button variant="secondary" size="sm" onClick={wayOut.go}>
        {wayOut.label}
      </Button>
    )
  );
}
