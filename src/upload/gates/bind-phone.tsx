import { ContactBindingPage } from '../../account/settings/contact-binding-page.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';

/** True once a phone number is bound. `lead` says why it is needed. */
export const bindPhone = async (lead: string): Promise<boolean> =>
  (await pushPage<boolean>((close) => <ContactBindingPage kind="phone" lead={lead} onClose={close} />)) ===
  true;
