import type { BrowserContext, Page, Route } from 'playwright-core';
import type { TestService } from '../../service/testing';

/** What happens to a request on its way, which `arrive` lets reach the service. */
export type Trouble = (route: Route, arrive: () => Promise<unknown>) => Promise<void>;

/** A request is sent four times before the person hears of a failure. */
export const UNTIL_TOLD = 4;

export const cut: Trouble = (route) => route.abort();

export const loseAnswer: Trouble = async (route, arrive) => {
  await arrive();
  await route.abort();
};

export const breakOff: Trouble = async (route, arrive) => {
  await arrive();
  await route.fulfill({ status: 502, headers: { 'Access-Control-Allow-Origin': '*' } });
};

/** A bad line between a person's window, or all of them, and the service. */
export function createBadLine(page: Page | BrowserContext, service: TestService) {
  return {
    /** Strikes the next so many of these requests; answers how many are still to come. */
    async strike(
      method: string,
      path: string,
      trouble: Trouble,
      times: number,
    ): Promise<() => number> {
      let left = times;
      await page.unrouteAll();
      await page.route(`**${path}`, async (route) => {
        const request = route.request();
        if (request.method() !== method || left === 0) return route.continue();
        left -= 1;
        const { pathname } = new URL(request.url());
        const body = request.postDataJSON();
        // It stays that of this device.
        const { authorization = '' } = request.headers();
        const headers = { authorization };
        await trouble(route, () => service.request(method, pathname, { headers, body }));
      });
      return () => left;
    },
  };
}
