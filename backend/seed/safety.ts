/*
 * Seeds the safety records of the firm: toolbox talks, hazard assessments, the signatures under
 * both, incidents and check-ins of people working alone. `safety` writes each talk or assessment
 * before its signatures, which find it by making the same id again from its title or job name.
 * Times within a day are set so that reading, signing and submitting follow one another.
 */
import type { Connection } from '../database'
import { insert } from './insert'
import { jobNamed } from './jobs'
import { ago, at, day, firm, idOf } from './world'

/** A signature as the phone draws it: a small stroke. */
const SIGNATURE =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAFoAAAAcAQMAAADbZzowAAAABlBMVEX///8ZIzzX80BnAAAAAXRSTlMAQObYZgAAAI9JREFUeNq10CEOwzAMBdBvGZhMzQWq5hoF1XalwoKBSAW7VtjgruAbLDBgqua0qVo6MCM/S192Avy1MuBS7WkBfK7gFzAMFfIImLoKxxHJAVNBQ0oqgdZYC+XIUXTDaHN1oaBHb4l8tfaCEW0D3D4lbvC2xacVCrfvF4rg/TKZ43EyP8MBep9fs5xx//kzvvp7IK1Fua8UAAAAAElFTkSuQmCC'

/**
 * `signed` holds person keys, and `days` counts back from today. Everything other than `job`,
 * `days` and `signed` is inserted under its own name, so a new property must be a column of
 * `safety_items`. Titles have to differ, since ids are made from them.
 */
const TALKS = [
  {
    title: 'Trenches: shored, sloped or stay out',
    job: 'Bridgeland fourplex',
    days: 1,
    signed: ['lead', 'ravi'],
    hazards: 'Cave-in, gas from the old sewer',
    ppe: ['Hard hat', 'Steel-toe boots', 'Hi-vis vest'],
    actions: 'Ladder within 7 m, spoil 1 m back from the edge',
  },
  {
    title: 'Soldering near insulation',
    job: 'Kensington Row townhouses',
    days: 2,
    status: 'pending',
    signed: ['lead', 'ravi'],
    hazards: 'Fire behind the wall',
    ppe: ['Gloves', 'Safety glasses'],
    actions: 'Heat shield, extinguisher at hand, half an hour of fire watch',
  },
  {
    title: 'Lifting tanks down a stair',
    days: 8,
    signed: ['lead', 'crew', 'marc', 'lena', 'ravi'],
    hazards: 'Back and hand injuries',
    ppe: ['Gloves', 'Steel-toe boots'],
    actions: 'Two people and the stair dolly, always',
  },
  {
    title: 'Van check before winter roads',
    kind: 'checklist',
    days: 15,
    signed: ['lead', 'crew', 'marc', 'lena', 'ravi'],
    body: 'Tires, lights, wipers, first-aid kit, extinguisher, chains.',
  },
]

/**
 * One per job, because the job name alone makes the id. Without a `status` an assessment counts as
 * submitted.
 */
const ASSESSMENTS = [
  {
    job: 'Kensington Row townhouses',
    by: 'lead',
    days: 2,
    risks: ['slip_trip', 'heavy_lifting', 'hot_work'],
    signed: ['lead', 'crew', 'ravi'],
  },
  {
    job: 'Bridgeland fourplex',
    by: 'lead',
    days: 1,
    status: 'pending',
    risks: ['confined_space', 'live_services', 'mobile_equipment', 'open_trench'],
    signed: ['lead'],
  },
  {
    job: 'Brewery boiler room',
    by: 'marc',
    days: 3,
    risks: ['confined_space', 'hot_work', 'live_services'],
    signed: ['marc', 'lena'],
  },
]

export async function safety(connection: Connection): Promise<void> {
  // A talk without a job is meant for the whole crew: it gets no `job_id` and the other presenter.
  // `signed` is taken out here because it becomes rows of its own below.
  await insert(
    connection,
    'safety_items',
    TALKS.map(({ job, days, signed, ...talk }) => ({
      ...talk,
      id: idOf(`talk ${talk.title}`),
      employer: firm,
      job_id: job && jobNamed(job),
      topic_date: day(-days),
      presented_by: job ? 'Joe Cardinal' : 'Maren Holt',
      created_at: at(-days, 7, 5),
    })),
  )
  // One row per person and talk, signed at 7:20, a quarter of an hour after the talk was created.
  await insert(
    connection,
    'safety_ack',
    TALKS.flatMap(({ title, days, signed }) =>
      signed.map((person) => ({
        safety_item: idOf(`talk ${title}`),
        ...signature(person, at(-days, 7, 20)),
        ppe_confirmed: true,
      })),
    ),
  )
  // A morning runs in order: created at 7:10, signed at 7:30, submitted at 7:45. A pending
  // assessment leaves out the submission time and person, so the two never contradict the status.
  await insert(
    connection,
    'flha',
    ASSESSMENTS.map(({ job, by, days, risks, status = 'submitted' }) => ({
      id: idOf(`assessment ${job}`),
      employer: firm,
      job_id: jobNamed(job),
      assessment_date: day(-days),
      created_by: idOf(by),
      risks,
      control_measures: 'Walk the site with everybody first. Gas meter on the belt below grade.',
      created_at: at(-days, 7, 10),
      status,
      ...(status === 'submitted' && { submitted_at: at(-days, 7, 45), submitted_by: idOf(by) }),
    })),
  )
  await insert(
    connection,
    'flha_ack',
    ASSESSMENTS.flatMap(({ job, days, signed }) =>
      signed.map((person) => ({ flha_id: idOf(`assessment ${job}`), ...signature(person, at(-days, 7, 30)) })),
    ),
  )
  await insert(connection, 'incidents', incidents)
  // The running check-in must agree with its interval: 120 minutes after a sign of life 0.4 hours
  // ago leaves 1.6 hours, and a negative `ago` lies in the future. The ended one was closed at
  // 10:05, half an hour before it fell due.
  await insert(connection, 'safety_checkins', [
    {
      employer: firm,
      worker: idOf('marc'),
      status: 'active',
      interval_min: 120,
      started_at: ago(1.5),
      last_ok_at: ago(0.4),
      due_at: ago(-1.6),
    },
    {
      employer: firm,
      worker: idOf('lena'),
      status: 'ended',
      started_at: at(-2, 7, 40),
      last_ok_at: at(-2, 9, 35),
      due_at: at(-2, 10, 35),
      ended_at: at(-2, 10, 5),
    },
  ])
}

/**
 * Shared by talks and assessments; each caller adds the id of what was signed. Reading and signing
 * get the same moment.
 */
const signature = (person: string, signed_at: string) => ({
  employer: firm,
  worker: idOf(person),
  read_at: signed_at,
  signed_at,
  signature: SIGNATURE,
})

/**
 * Evaluated while the module loads, unlike the rows built inside `safety`. The job list in
 * `./jobs` must therefore be ready by then, and an import from there back to this module could
 * break that. Only the resolved incident carries an outcome, dated three days after it happened.
 */
const incidents = [
  {
    id: idOf('incident ladder'),
    employer: firm,
    status: 'open',
    occurred_at: at(-3, 14, 20),
    job_id: jobNamed('Kensington Row townhouses'),
    worker: idOf('crew'),
    category: 'near_miss',
    severity: 'near_miss',
    description: 'The ladder slid on the wet subfloor. Nobody was on it yet.',
  },
  {
    id: idOf('incident burn'),
    employer: firm,
    status: 'resolved',
    occurred_at: at(-34, 10, 50),
    job_id: jobNamed('Altadore infill'),
    worker: idOf('marc'),
    reported_by: idOf('office'),
    kind: 'injury',
    category: 'Burn',
    severity: 'first_aid',
    lost_time: false,
    description: 'Touched a joint that was still hot. Cooled and bandaged on site.',
    corrective_action: 'Hot joints get a red clip until they are cold.',
    resolved_at: at(-31, 9),
  },
]
