-- Whether a callback is billed stands in the book alone.
select wf.once('15-callbacks', 'alter table callbacks drop column if exists invoice_id cascade');
