select wf.once('08-pay', $once$
  -- "Overtime eligible" decided about nothing until now. What was earned stays.
  select wf.repair(array(select id from private.profiles where overtime_eligible = false and employer is not null and lower(pay_type) is distinct from 'salary'), $$
    update private.profiles p set earlier_pay = wf.held_before(earlier_pay,
      wf.fields(to_jsonb(p), '{pay_type, pay_rate, salary_amount, salary_basis, pay_cadence}'), '{"overtime_eligible": false}', wf.today(employer))
    where id = any ($1)
  $$);
$once$);
