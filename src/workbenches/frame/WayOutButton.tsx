import { Button } from '@/kit/controls/Button';
import { wayOutOf } from '@/models/errors/waysOut';

/** Leads to where a failure can be mended, if there is such a place: 充值, say. Takes also its mere text. */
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
