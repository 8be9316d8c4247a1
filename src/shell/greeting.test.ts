/*
 * Checks the hours at which the greeting changes, 12 and 18, and the order in which a first name
 * is sought.
 */
import { expect, test } from 'vitest'
import { firstName, greeting } from './greeting'

test.each([
  [0, 'Good morning'],
  [11, 'Good morning'],
  [12, 'Good afternoon'],
  [17, 'Good afternoon'],
  [18, 'Good evening'],
])('at %i o’clock: %s', (hour, words) => expect(greeting(hour)).toBe(words))

// "· Owner" leaves nothing before the dot, so the actor is asked next; a word with "@" is no name.
test.each([
  [{ crew: 'Theo Lindqvist', who: 'Dana Marlow · Owner' }, 'Theo'],
  [{ crew: 'There', who: ' Dana Marlow · Owner ' }, 'Dana'],
  [{ crew: '', who: '· Owner', actor: 'Priya Raman' }, 'Priya'],
  [{ who: 'sue@gable.test · Owner', actor: 'sue@gable.test' }, ''],
  [{}, ''],
])('%o is greeted as "%s"', (names, first) => expect(firstName(names)).toBe(first))
