import { Refusal } from '../refusal';
import { json } from '../router';

/** How the marketplace refuses: a code for the studio, and a text for the user. */
export class MarketRefusal extends Refusal {
  constructor(code: string, message: string) {
    super(message, 200, code);
  }

  override get reply() {
    return json({ success: false, code: this.code, error: this.message });
  }
}
