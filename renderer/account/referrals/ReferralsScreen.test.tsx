/*
 * Checks the referral code at three levels: the pure functions for status and amounts, the api
 * object against a fake service, and the whole screen driven through its texts. The tests with the
 * service share one fake whose replies are keyed by method and path, and a reply has to be set
 * before the step that triggers its request. Many expected texts come from the Spanish locale
 * file, so they follow a change of wording there.
 */
import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest';
import spanish from '../../../locales/es.json';
import { i18nReady } from '../../core/language';
import { fakeService, type OpenedScreen, openScreen, signInAs } from '../../core/testing';
import { ReferralsScreen } from './ReferralsScreen';
import { referralStatusView } from './referralStatus';
import { referralsApi } from './referralsApi';
import { formatRewardAmount, referralsPageUrl, rewardAmounts } from './rewards';

const { referrals: texts, common } = spanish;
/**
 * The translation holds link tags; without them it matches what a person reads beside the
 * checkbox.
 */
const CONSENT = texts.consent.replaceAll(/<.*?>/g, '');
const REWARD = { reward_cents: 500, reward_currency: 'eur' };

beforeAll(() => i18nReady);

// The reason 'bad_day' is not listed, so the general rejected text is used. The status 'toString'
// would find an inherited function in a plain object, and must end as unknown.
it.each([
  [{ status: 'qualified' }, 'referrals.status.qualified', 'avanza'],
  [
    { status: 'rejected', rejected_reason: 'same_card' },
    'referrals.rejected.sameCard',
    'bloqueado',
  ],
  [{ status: 'rejected', rejected_reason: 'bad_day' }, 'referrals.status.rejected', 'bloqueado'],
  [{ status: 'toString' }, 'referrals.status.unknown', 'espera'],
])('says of %j how it stands', (referral, texto, tono) => {
  expect(referralStatusView({ id: '1', ...referral })).toMatchObject({ texto, tono });
});

// Two qualified referrals at 500 cents make 1000, hence €10.00; the invited one adds nothing.
// There is no code answer, so the amount per person comes from the list, and 0 earned cents become
// undefined instead of €0.00.
it('counts as on the way what was won but not paid', () => {
  const won = { id: '1', status: 'qualified' };
  const referrals = [won, won, { id: '2', status: 'invited' }];
  const list = { referrals, ...REWARD, earned_cents: 0 };
  expect(rewardAmounts(undefined, list, 'en')).toEqual({
    perPerson: '€5.00',
    earned: undefined,
    onTheWay: '€10.00',
  });
  expect(formatRewardAmount(1234, 'credits', 'en')).toBe('12.34 CREDITS');
  expect(referralsPageUrl('pt-BR', 'https://site')).toBe('https://site/pt/referrals');
});

describe('with the service', () => {
  let service: ReturnType<typeof fakeService>;
  let screen: OpenedScreen | undefined;

  beforeEach(() => {
    vi.spyOn(console, 'warn').mockReturnValue();
    vi.spyOn(console, 'error').mockReturnValue();
    signInAs('lucia');
    service = fakeService();
    service.replies['GET /referrals/my-code'] = { body: { code: 'LUCIA', link: 'l', ...REWARD } };
    service.replies['GET /referrals'] = { body: { referrals: [], ...REWARD } };
  });
  afterEach(async () => {
    await screen?.unmount();
    signInAs(null);
    vi.restoreAllMocks();
    vi.unstubAllGlobals();
  });

  // An undefined reply marks the case where no request may go out. Of the two error replies the
  // 409 is a refusal of the code, while the 404 is a failure of the request.
  it.each([
    ['  ', undefined, { tipo: 'no_vale', motivo: 'vacio' }],
    ['lucia ', {}, { tipo: 'canjeado' }],
    ['x', { status: 409, body: { error: 'self_referral' } }, { motivo: 'self_referral' }],
    ['x', { status: 404 }, { tipo: 'fallo', motivo: 'HTTP 404' }],
  ])('redeems the code %j', async (code, reply, result) => {
    if (reply) service.replies['POST /referrals/redeem'] = reply;
    expect(await referralsApi.canjear(code)).toMatchObject(result);
    expect(service.requests.map(({ body }) => body)).toEqual(
      reply ? [{ code: code.trim().toUpperCase() }] : [],
    );
  });

  it('invites up to ten people with their consent, and says who was not reached', async () => {
    screen = await openScreen(<ReferralsScreen />);
    const { text, reads, find, type, press } = screen;
    await reads('LUCIA');
    // One above the limit, so the button must stay disabled although consent has been given.
    const many = Array.from({ length: 11 }, (_, index) => `p${index}@x.org`);
    await press(CONSENT);
    await type(texts.emails, many.join('\n'));
    expect(text()).toContain('11 de 10');
    expect(find(texts.send).disabled).toBe(true);

    await type(texts.emails, 'ana@x.org, bea@x.org, carl');
    const sent = (email: string, isSent = true) => ({ email, sent: isSent });
    const invitations = [sent('ana@x.org'), sent('bea@x.org'), sent('carl', false)];
    service.replies['POST /referrals/invite'] = { body: { invitations } };
    const referral = { id: '1', email: 'ana@x.org', status: 'rewarded' };
    // Set before the press, because sending makes the screen read the list again. The referral is
    // rewarded but has no cents, so the legacy reward text at the end shows that the new list
    // arrived.
    service.replies['GET /referrals'] = { body: { referrals: [referral], ...REWARD } };
    await press(texts.send);
    await reads('Enviadas 2. No se pudo con: carl');
    expect(find(texts.emails).value).toBe('');
    await reads(texts.legacyReward);
  });

  it('keeps what was typed when nothing could be sent, and while it reads again', async () => {
    service.replies['GET /referrals'] = { status: 404 };
    screen = await openScreen(<ReferralsScreen />);
    const { reads, find, type, press } = screen;
    await reads(texts.loadFailed);
    await press(CONSENT);
    await type(texts.emails, 'ana@x.org');
    await press(texts.send);
    await reads(texts.sendFailed);
    // Retrying hides the form while reading but keeps it mounted; a fresh mount would lose the
    // typed address.
    await press(common.retry);
    expect(find(texts.emails).value).toBe('ana@x.org');
  });
});
