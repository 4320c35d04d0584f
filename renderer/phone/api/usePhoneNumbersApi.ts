import { createContext, useContext } from 'react';
import { PhoneNumbersApi } from './phoneNumbersApi';

export const PhoneNumbersApiContext = createContext<PhoneNumbersApi>(PhoneNumbersApi);

/** The only way in which screens reach the service's telephones. */
export function usePhoneNumbersApi(): PhoneNumbersApi {
  return useContext(PhoneNumbersApiContext);
}
